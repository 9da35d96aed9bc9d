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

using Owner = std::unique_ptr<std::shared_ptr<void>>;

// Held while a thread uses the field m_obj, or changes a native object. Otherwise one thread could delete the
// shared pointer while another thread copies it.
std::mutex nativeMutex;

}  // namespace

std::shared_ptr<void> exchangeNative(JNIEnv* env, jobject object, std::shared_ptr<void> native) {
    const jfieldID field = handleFieldId(env, object);
    Owner next = native ? std::make_unique<std::shared_ptr<void>>(std::move(native)) : nullptr;
    Owner previous;
    {
        const std::lock_guard lock(nativeMutex);
        previous.reset(reinterpret_cast<std::shared_ptr<void>*>(env->GetLongField(object, field)));
        env->SetLongField(object, field, reinterpret_cast<jlong>(next.release()));
    }
    return previous ? std::move(*previous) : nullptr;
}

NativeLock::NativeLock(JNIEnv* env, jobject object) {
    const jfieldID field = handleFieldId(env, object);
    lock_ = std::unique_lock(nativeMutex);
    native_ = reinterpret_cast<std::shared_ptr<void>*>(env->GetLongField(object, field));
}

std::shared_ptr<void> getNativeObject(JNIEnv* env, jobject object) {
    std::shared_ptr<void> native;
    if (object) {
        const NativeLock lock(env, object);
        if (lock.get()) {
            native = *lock.get();
        }
    }
    if (!native) {
        throwClosed(env);
    }
    return native;
}

void throwClosed(JNIEnv* env) {
    throwModuleException(env, noNativeObject);
    throw PendingException();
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
