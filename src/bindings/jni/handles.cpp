#include "bindings/jni/handles.h"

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

}  // namespace

void* getHandle(JNIEnv* env, jobject object) {
    return reinterpret_cast<void*>(env->GetLongField(object, handleFieldId(env, object)));
}

void setHandle(JNIEnv* env, jobject object, void* address) {
    env->SetLongField(object, handleFieldId(env, object), reinterpret_cast<jlong>(address));
}

void* getNativeObject(JNIEnv* env, jobject object) {
    void* const address = object ? getHandle(env, object) : nullptr;
    if (!address) {
        throwModuleException(env, noNativeObject);
        throw PendingException();
    }
    return address;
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

jobject wrapCertDefine(JNIEnv* env, const WynCertDefine& value) {
    return wrap(env, "quillmark/wynmodule/WynCertDefine", value);
}

jobject wrapCertInfo(JNIEnv* env, const WynCertInfo& value) {
    return wrap(env, "quillmark/wynmodule/WynCertInfo", value);
}

jobject wrapEncryptionCert(JNIEnv* env, const WynEncryptionCert& value) {
    return wrap(env, "quillmark/wynmodule/WynEncryptionCert", value);
}

jobject wrapNamesSet(JNIEnv* env, const WynNamesSet& value) {
    return wrap(env, "quillmark/wynmodule/WynNamesSet", value);
}

jobject wrapOutputInfo(JNIEnv* env, const WynOutputInfo& value) {
    return wrap(env, "quillmark/wynmodule/WynOutputInfo", value);
}

jobject wrapSigField(JNIEnv* env, const WynSigField& value) {
    return wrap(env, "quillmark/wynmodule/WynSigField", value);
}

jobject wrapSignInfo(JNIEnv* env, const WynSignInfo& value) {
    return wrap(env, "quillmark/wynmodule/WynSignInfo", value);
}

jobject wrapRectF(JNIEnv* env, const Rectangle& value) {
    return wrap(env, "quillmark/wynmodule/WynRectF", value);
}

jobject wrapCertNames(JNIEnv* env, const WynCertNames& value) {
    return wrap(env, "quillmark/wynmodule/WynCertNames", value);
}

}  // namespace quillmark::jni
