#include "bindings/jni/exceptions.h"

#include <algorithm>
#include <iterator>

namespace quillmark::jni {

namespace {

struct Message {
    jint code;
    const char* text;
};

// Don't change these texts, not even misspellings: programs compare them.
constexpr Message messages[] = {
    {0, ""},
    {-99, "Cannot open setting file."},
    {-182, "Signature field name already signed."},
    {-183, "Cannot set security or linearization to Signed file."},
    {-186, "Cannot embed signature appearance."},
    {-187, "Signature appearance rectangle is incorrect."},
    {-188, "Signature certificate is invalid (out of date)."},
    {-189, "Signature certificate is not found."},
    {-190, "Cannot apply/output Signature."},
    {-191, "Cannot create Signature field."},
    {-192, "Cannot find the target signature field name for the signature."},
    {-193, "Signature field name to create already exists ."},
    {-194, "Argument of Signature API mismatches."},
    {-195, "Appearance/Signature certificate info is null."},
    {-196, "Signature info is null."},
    {-197, "Target signature field name for signature is null."},
    {-198, "Signature field name to create is null."},
    {-199, "Cannot open input PDF file."},
    {-298, "Cannot delete the last setting info."},
    {-299, "Cannot find the specified setting info."},
    {-396, "No password is set in the Security setting."},
    {-397, "No certificate is selected in the Security setting."},
    {-398, "No certificate is selected in the Appearance/Certificate setting."},
    {-399, "Cannot open setting file."},
    {-494, "Cannnot get signature info from PDF file."},
    {-495, "Cannot find specified signature name."},
    {-496, "Cannot clear signature."},
    {-497, "Input PDF file has no signature."},
    {-498, "Cannot write output PDF file."},
    {-499, "Cannot open input PDF file."},
    {-998, "Memory shortage."},
    {-999, "Not initialized."},
    {-2000, "Java interface: other internal errors."},
    {-2001, "Java interface: Could not create native object."},
    {-2002, "Java interface: Could not get native object."},
    {-2003, "Java interface: Could not throw Java exception."},
    {-2004, "Java interface: Could not create Java object."},
    {-2005, "Java interface: Could not get Java class."},
    {-2006, "Java interface: Could not get Java method."},
    {-2007, "Java interface: Could not get Java object."},
};

}  // namespace

const char* bindingMessage(jint code) {
    const Message* found = std::find_if(std::begin(messages), std::end(messages),
                                        [code](const Message& message) { return message.code == code; });
    return found == std::end(messages) ? "Unknown Error Code." : found->text;
}

void throwModuleException(JNIEnv* env, jint code, const char* message) {
    // An exception that is already pending stays, because the calls below aren't allowed while an exception
    // is pending. When one of these calls fails, it leaves an exception of its own.
    if (env->ExceptionCheck()) {
        return;
    }
    const jstring text = env->NewStringUTF(message ? message : bindingMessage(code));
    const jclass type = text ? env->FindClass("quillmark/wynmodule/WynModuleException") : nullptr;
    const jmethodID constructor = type ? env->GetMethodID(type, "<init>", "(ILjava/lang/String;)V") : nullptr;
    const jobject exception = constructor ? env->NewObject(type, constructor, code, text) : nullptr;
    if (exception && !env->ExceptionCheck()) {
        env->Throw(static_cast<jthrowable>(exception));
    }
}

}  // namespace quillmark::jni
