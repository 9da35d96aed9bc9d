#pragma once

#include <jni.h>

#include <atomic>
#include <memory>
#include <mutex>
#include <utility>

#include "signmodule/callback/WynCertDefineLxNN.h"
#include "signmodule/callback/WynClientXmlLxNN.h"
#include "signmodule/callback/WynModuleLxNN.h"

// A Java object of the binding owns one native object: the field m_obj has the address of a shared pointer to
// it. Values are copied between Java and the module.
//
// Several threads may use one Java object at the same time. A thread that reads the native object holds a
// shared pointer to it, and the object doesn't change meanwhile. So only the functions change(),
// changeIfOpen() and keep() change a native object.
namespace quillmark::jni {

// The corners of a field; the module has no type for them.
struct Rectangle {
    jfloat ax = 0;
    jfloat ay = 0;
    jfloat bx = 0;
    jfloat by = 0;
};

// What a WynModule of Java keeps. Each operation works with a copy of `settings`, so that several threads can
// use one WynModule at the same time. The three texts are those of the operation that ended last.
struct SharedModule {
    using Module = PdfDigSigSub::WynModuleLxNN;

    explicit SharedModule(std::shared_ptr<const Module> module = std::make_shared<Module>())
        : settings(std::move(module)),
          errorMessage(settings->getErrorMessage()),
          errorReason(settings->getErrorReason()),
          warning(settings->getWarning()) {}

    std::shared_ptr<const Module> settings;  // never null
    PdfDigSigSub::WynWString errorMessage;
    PdfDigSigSub::WynWString errorReason;
    PdfDigSigSub::WynWString warning;
};

// The type of the object that newNative() makes for a native type. For some native types, this is a derived
// class.
template <typename Native>
struct Stored {
    using type = Native;
};
template <>
struct Stored<PdfDigSigSub::WynCertDefine> {
    using type = PdfDigSigSub::WynCertDefineLxNN;
};

// Makes a native object. Returns null when there is no memory for the object.
template <typename Native>
std::shared_ptr<typename Stored<Native>::type> newNative() noexcept {
    try {
        return std::make_shared<typename Stored<Native>::type>();
    } catch (...) {
        return nullptr;
    }
}

// Replaces the native object of a Java object by `native`, which may be null. Returns the previous native
// object, or null when there was none.
std::shared_ptr<void> exchangeNative(JNIEnv* env, jobject object, std::shared_ptr<void> native);

// The native object of a Java object, never null: throws PendingException when the Java object is null or
// closed.
std::shared_ptr<void> getNativeObject(JNIEnv* env, jobject object);

// Throws the exception of a closed Java object, and then PendingException.
[[noreturn]] void throwClosed(JNIEnv* env);

// Like getNativeObject(), but with the type of the native object. Keep the returned pointer as long as you
// use the object. Meanwhile, another thread may change or close the Java object. Java code that you call,
// such as read() of a stream, may do that, too.
template <typename Native>
std::shared_ptr<const Native> nativeOf(JNIEnv* env, jobject object) {
    return std::static_pointer_cast<const typename Stored<Native>::type>(getNativeObject(env, object));
}

// Keeps other threads from getting, changing or replacing native objects. While it exists, don't call Java
// code, and don't do anything that takes long.
class NativeLock {
public:
    // `object` isn't null.
    NativeLock(JNIEnv* env, jobject object);

    // The shared pointer of the Java object, or null when the Java object is closed.
    std::shared_ptr<void>* get() const { return native_; }

private:
    std::unique_lock<std::mutex> lock_;
    std::shared_ptr<void>* native_;
};

// Calls `edit` with the native object. When another thread, or a call of this thread that isn't finished,
// uses the native object, `edit` gets a copy, which takes the place of the native object. Returns false
// without a call when the Java object is closed.
template <typename Native, typename Edit>
bool changeIfOpen(JNIEnv* env, jobject object, Edit edit) {
    using Type = typename Stored<Native>::type;
    std::shared_ptr<void> previous;  // deleted after unlocking
    const NativeLock lock(env, object);
    std::shared_ptr<void>* const native = lock.get();
    if (!native) {
        return false;
    }
    if (native->use_count() > 1) {
        previous = std::make_shared<Type>(*static_cast<const Type*>(native->get()));
        native->swap(previous);
    } else {
        // What other threads have read must have been read before the change.
        std::atomic_thread_fence(std::memory_order_acquire);
    }
    edit(*static_cast<Type*>(native->get()));
    return true;
}

// Like changeIfOpen(), but throws PendingException when the Java object is closed.
template <typename Native, typename Edit>
void change(JNIEnv* env, jobject object, Edit edit) {
    if (!changeIfOpen<Native>(env, object, std::move(edit))) {
        throwClosed(env);
    }
}

// Stores what an operation has made. Nothing happens when the Java object was closed during the operation.
template <typename Native>
void keep(JNIEnv* env, jobject object, const Native& made) {
    changeIfOpen<Native>(env, object, [&](Native& native) { native = made; });
}

// The native object of a Java object, or null when `object` is null.
template <typename Native>
std::shared_ptr<const Native> optionalNative(JNIEnv* env, jobject object) {
    return object ? nativeOf<Native>(env, object) : nullptr;
}

// Makes a Java object of the class. Throws PendingException when that fails.
jobject newJavaObject(JNIEnv* env, const char* classPath);

// The Java class of a value.
template <typename Native>
inline constexpr const char* javaClass = nullptr;
template <>
inline constexpr const char* javaClass<PdfDigSigSub::WynCertDefine> = "quillmark/wynmodule/WynCertDefine";
template <>
inline constexpr const char* javaClass<PdfDigSigSub::WynCertInfo> = "quillmark/wynmodule/WynCertInfo";
template <>
inline constexpr const char* javaClass<PdfDigSigSub::WynEncryptionCert> =
    "quillmark/wynmodule/WynEncryptionCert";
template <>
inline constexpr const char* javaClass<PdfDigSigSub::WynNamesSet> = "quillmark/wynmodule/WynNamesSet";
template <>
inline constexpr const char* javaClass<PdfDigSigSub::WynOutputInfo> = "quillmark/wynmodule/WynOutputInfo";
template <>
inline constexpr const char* javaClass<PdfDigSigSub::WynSigField> = "quillmark/wynmodule/WynSigField";
template <>
inline constexpr const char* javaClass<PdfDigSigSub::WynSignInfo> = "quillmark/wynmodule/WynSignInfo";
template <>
inline constexpr const char* javaClass<Rectangle> = "quillmark/wynmodule/WynRectF";
template <>
inline constexpr const char* javaClass<PdfDigSigSub::WynCertNames> = "quillmark/wynmodule/WynCertNames";

// Makes a Java object whose native object is a copy of `value`.
template <typename Native>
jobject wrap(JNIEnv* env, const Native& value) {
    static_assert(javaClass<Native> != nullptr);
    auto copy = std::make_shared<typename Stored<Native>::type>();
    static_cast<Native&>(*copy) = value;
    const jobject object = newJavaObject(env, javaClass<Native>);
    exchangeNative(env, object, std::move(copy));
    return object;
}

}  // namespace quillmark::jni
