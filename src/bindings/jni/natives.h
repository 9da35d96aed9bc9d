#pragma once

#include "bindings/jni/exceptions.h"
#include "bindings/jni/handles.h"
#include "bindings/jni/javaStream.h"
#include "bindings/jni/properties.h"
#include "bindings/jni/texts.h"

// Macros for native methods that are alike. The headers that javac generates declare each native method, so
// that a wrong signature doesn't compile.

#define QUILLMARK_NATIVE(Class, method) JNICALL Java_quillmark_wynmodule_##Class##_##method

#define QUILLMARK_TEXT_GETTER(Class, Name)                                            \
    jstring QUILLMARK_NATIVE(Class, get##Name)(JNIEnv * env, jobject object) {        \
        return stringProperty(env, object, nullptr, TextProperty::Class##Name, true); \
    }
#define QUILLMARK_TEXT(Class, Name)                                                        \
    QUILLMARK_TEXT_GETTER(Class, Name)                                                     \
    void QUILLMARK_NATIVE(Class, set##Name)(JNIEnv * env, jobject object, jstring value) { \
        stringProperty(env, object, value, TextProperty::Class##Name, false);              \
    }

#define QUILLMARK_INT_GETTER(Class, Name)                                   \
    jint QUILLMARK_NATIVE(Class, get##Name)(JNIEnv * env, jobject object) { \
        return intProperty(env, object, 0, IntProperty::Class##Name, true); \
    }
#define QUILLMARK_INT(Class, Name)                                                      \
    QUILLMARK_INT_GETTER(Class, Name)                                                   \
    void QUILLMARK_NATIVE(Class, set##Name)(JNIEnv * env, jobject object, jint value) { \
        intProperty(env, object, value, IntProperty::Class##Name, false);               \
    }

// A property that is an object itself. The getter returns a copy of the object, and the setter stores a copy
// of its argument.
#define QUILLMARK_VALUE(Class, Name, member, Value)                                           \
    jobject QUILLMARK_NATIVE(Class, get##Name)(JNIEnv * env, jobject object) {                \
        return guarded(env, [&] { return wrap(env, nativeOf<Class>(env, object)->member); }); \
    }                                                                                         \
    void QUILLMARK_NATIVE(Class, set##Name)(JNIEnv * env, jobject object, jobject value) {    \
        guarded(env, [&] {                                                                    \
            const auto source = nativeOf<Value>(env, value);                                  \
            change<Class>(env, object, [&](Class& native) { native.member = *source; });      \
        });                                                                                   \
    }

// Makes the native object of a Java object. When there is no memory for it, the Java object has no native
// object.
#define QUILLMARK_INIT(Class, Native)                                            \
    void QUILLMARK_NATIVE(Class, init)(JNIEnv * env, jobject object) {           \
        guarded(env, [&] { exchangeNative(env, object, newNative<Native>()); }); \
    }
#define QUILLMARK_LIFETIME(Class, Native)                                      \
    QUILLMARK_INIT(Class, Native)                                              \
    void QUILLMARK_NATIVE(Class, terminateSub)(JNIEnv * env, jobject object) { \
        guarded(env, [&] { exchangeNative(env, object, nullptr); });           \
    }
// Like QUILLMARK_LIFETIME, but a second call of terminateSub() throws an exception.
#define QUILLMARK_STRICT_LIFETIME(Class, Native)                               \
    QUILLMARK_INIT(Class, Native)                                              \
    void QUILLMARK_NATIVE(Class, terminateSub)(JNIEnv * env, jobject object) { \
        guarded(env, [&] {                                                     \
            getNativeObject(env, object);                                      \
            exchangeNative(env, object, nullptr);                              \
        });                                                                    \
    }
