#pragma once

#include <jni.h>

#include <type_traits>
#include <utility>

// The exceptions of the native methods. A native method throws a WynModuleException in Java when an object
// that it needs is null or closed, when a list doesn't have the index or name that the caller gives, or after
// an internal error. When an operation on a document fails, the native method throws no exception; most
// methods then return the error code.
namespace quillmark::jni {

// The codes of the exceptions that the native methods throw.
enum BindingError : jint {
    noObjectMade = -1000,
    internalError = -2000,
    noNativeObject = -2002,
    noTextMade = -2004,
};

// Returns the English text for an exception with this code, or "Unknown Error Code." when there is none. This
// function isn't for the results of the module's operations: WynModule.getErrorMessage() has their texts.
const char* bindingMessage(jint code);

// Throws a WynModuleException in Java, unless another Java exception is already pending. Without `message`
// the exception has the text of its code. This function returns to its caller, which has to end the native
// method.
void throwModuleException(JNIEnv* env, jint code, const char* message = nullptr);

// Thrown in C++ to end a native method when a Java exception is pending.
struct PendingException {};

// Every native method passes its work to this function, and returns the result. When the work throws a C++
// exception, Java gets a WynModuleException, or the Java exception that is already pending. The result is
// then 0, null or nothing.
template <typename Work>
std::invoke_result_t<Work> guarded(JNIEnv* env, Work&& work) {
    try {
        return std::forward<Work>(work)();
    } catch (const PendingException&) {
    } catch (...) {
        throwModuleException(env, internalError);
    }
    return std::invoke_result_t<Work>();
}

}  // namespace quillmark::jni
