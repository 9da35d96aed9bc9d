#pragma once

#include <jni.h>

#include <memory>
#include <utility>

#include "signmodule/callback/WynCertDefineLxNN.h"
#include "signmodule/callback/WynClientXmlLxNN.h"
#include "signmodule/callback/WynModuleLxNN.h"

// A Java object of the binding owns one native object: the field m_obj has the address of a shared pointer to
// it. Values are copied between Java and the module.
namespace quillmark::jni {

// The corners of a field; the module has no type for them.
struct Rectangle {
    jfloat ax = 0;
    jfloat ay = 0;
    jfloat bx = 0;
    jfloat by = 0;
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
template <>
struct Stored<PdfDigSigSub::WynModule> {
    using type = PdfDigSigSub::WynModuleLxNN;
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

// Like getNativeObject(), but with the type of the native object. Keep the returned pointer as long as you
// use the object. Meanwhile, another thread may close the Java object. Java code that you call, such as
// read() of a stream, may close it, too.
template <typename Native>
std::shared_ptr<Native> nativeOf(JNIEnv* env, jobject object) {
    return std::static_pointer_cast<typename Stored<Native>::type>(getNativeObject(env, object));
}

// The native object of a Java object, or null when `object` is null.
template <typename Native>
std::shared_ptr<Native> optionalNative(JNIEnv* env, jobject object) {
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
