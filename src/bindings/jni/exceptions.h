#pragma once

#include <jni.h>

#include <type_traits>
#include <utility>

// How the native methods fail: by a WynModuleException in Java. The result of an operation on a document is
// returned as a number instead.
namespace quillmark::jni {

// The codes of the exceptions that the native methods throw.
enum BindingError : jint {
    noObjectMade = -1000,
    internalError = -2000,
    noNativeObject = -2002,
    noTextMade = -2004,
};

// The English text of a code. The list has only the codes that native methods throw or have thrown: for the
// results of the module's operations, programs ask WynModule.getErrorMessage().
const char* bindingMessage(jint code);

// Leaves a WynModuleException pending, or the virtual machine's own error when one is pending already.
// Without a message the exception has the text of its code.
void throwModuleException(JNIEnv* env, jint code, const char* message = nullptr);

// Thrown in C++ to end a native method when a Java exception is pending.
struct PendingException {};

// Every native method runs its work in here, and returns the result. No C++ exception gets into the virtual
// machine: it becomes a WynModuleException, and the result is 0, null or nothing.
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
