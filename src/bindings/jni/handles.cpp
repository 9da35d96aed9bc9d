#include "bindings/jni/handles.h"

#include <mutex>

#include "bindings/jni/exceptions.h"

namespace quillmark::jni {

using namespace PdfDigSigSub;

namespace {

jfieldID handleFieldId(JNIEnv* env, jobject object) {
    const jclass type = env->GetObjectClass(object);
    const jfieldID field = env->GetFieldID(type, "m_obj", "J");
    env->DeleteLocalRef(type);
    if (!field) {
        throw PendingException();
    }
    return field;
}

using Owner = std::unique_ptr<std::shared_ptr<void>>;

// Held while a thread uses the field m_obj. Otherwise one thread could delete the shared pointer while
// another thread copies it.
std::mutex fieldMutex;

}  // namespace

std::shared_ptr<void> exchangeNative(JNIEnv* env, jobject object, std::shared_ptr<void> native) {
    const jfieldID field = handleFieldId(env, object);
    Owner next = native ? std::make_unique<std::shared_ptr<void>>(std::move(native)) : nullptr;
    Owner previous;
    {
        const std::lock_guard lock(fieldMutex);
        previous.reset(reinterpret_cast<std::shared_ptr<void>*>(env->GetLongField(object, field)));
        env->SetLongField(object, field, reinterpret_cast<jlong>(next.release()));
    }
    return previous ? std::move(*previous) : nullptr;
}

std::shared_ptr<void> getNativeObject(JNIEnv* env, jobject object) {
    std::shared_ptr<void> native;
    if (object) {
        const jfieldID field = handleFieldId(env, object);
        const std::lock_guard lock(fieldMutex);
        if (const jlong address = env->GetLongField(object, field)) {
            native = *reinterpret_cast<const std::shared_ptr<void>*>(address);
        }
    }
    if (!native) {
        throwModuleException(env, noNativeObject);
        throw PendingException();
    }
    return native;
}

jobject newJavaObject(JNIEnv* env, const char* classPath) {
    const jclass type = env->FindClass(classPath);
    const jmethodID constructor = type ? env->GetMethodID(type, "<init>", "()V") : nullptr;
    const jobject object = constructor ? env->NewObject(type, constructor) : nullptr;
    if (!object || env->ExceptionCheck()) {
        throwModuleException(env, noObjectMade);
        throw PendingException();
    }
    env->DeleteLocalRef(type);
    return object;
}

}  // namespace quillmark::jni
