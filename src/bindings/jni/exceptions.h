#pragma once

#include <jni.h>

#include <type_traits>
#include <utility>

// How the natives fail: by a WynModuleException in Java. What an operation on a document results in is
// returned as a number instead.
namespace quillmark::jni {

// What the natives raise.
enum BindingError : jint {
    noObjectMade = -1000,
    internalError = -2000,
    noNativeObject = -2002,
    noTextMade = -2004,
};

// The English text of a code. The list ends with what natives have ever raised: for results of the module's
// operations, newer ones as well, programs ask WynModule.getErrorMessage().
const char* bindingMessage(jint code);

// Leaves a WynModuleException pending, or the virtual machine's own error when there is one already.
void throwModuleException(JNIEnv* env, jint code);

// Ends a native whose Java exception is pending.
struct PendingException {};

// The frame of every native: runs its work and gives back the result. No C++ exception gets into the virtual
// machine; it becomes a WynModuleException, and the result 0, null or nothing.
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
