#include "bindings/jni/javaStream.h"

#include <stdexcept>

#include "bindings/jni/exceptions.h"

namespace quillmark::jni {

namespace {

jmethodID methodOf(JNIEnv* env, jobject stream, const char* name, const char* signature) {
    if (!stream) {
        return nullptr;
    }
    const jclass type = env->GetObjectClass(stream);
    const jmethodID method = env->GetMethodID(type, name, signature);
    env->DeleteLocalRef(type);
    if (!method) {
        throw PendingException();
    }
    return method;
}

}  // namespace

LxJavaStreamIO::LxJavaStreamIO(JNIEnv* env, jobject input, jobject output)
    : env_(env),
      input_(input),
      output_(output),
      read_(methodOf(env, input, "read", "([B)I")),
      write_(methodOf(env, output, "write", "([B)V")),
      flush_(methodOf(env, output, "flush", "()V")) {}

LxJavaStreamIO::~LxJavaStreamIO() {
    env_->DeleteLocalRef(block_);
}

int LxJavaStreamIO::read(char* buffer, int size) {
    if (!input_) {
        return -1;
    }
    const int count = inputBroken_ ? 0 : readBlock(buffer, size);
    if (count == 0) {
        inputBroken_ = true;
        throw std::runtime_error("the Java stream broke off");
    }
    return count;
}

int LxJavaStreamIO::write(const char* data, int size) {
    outputBroken_ = outputBroken_ || (output_ && !writeBlock(data, size));
    return outputBroken_ ? -1 : size;
}

bool LxJavaStreamIO::finish() {
    if (output_ && !outputBroken_) {
        env_->CallVoidMethod(output_, flush_);
        outputBroken_ = clearException();
    }
    return !outputBroken_;
}

// Returns the number of bytes, -1 at the end of the stream, or 0 after a failure. The result 0 can stand for
// a failure, because a Java stream never gives 0 bytes.
int LxJavaStreamIO::readBlock(char* buffer, int size) {
    if (size != blockSize_) {
        env_->DeleteLocalRef(block_);
        block_ = env_->NewByteArray(size);
        blockSize_ = block_ ? size : 0;
        if (clearException() || !block_) {
            return 0;
        }
    }
    const jint count = env_->CallIntMethod(input_, read_, block_);
    if (clearException() || count > size || count < -1) {
        return 0;
    }
    if (count > 0) {
        env_->GetByteArrayRegion(block_, 0, count, reinterpret_cast<jbyte*>(buffer));
    }
    return count;
}

bool LxJavaStreamIO::writeBlock(const char* data, int size) {
    const jbyteArray block = env_->NewByteArray(size);
    if (clearException() || !block) {
        return false;
    }
    env_->SetByteArrayRegion(block, 0, size, reinterpret_cast<const jbyte*>(data));
    env_->CallVoidMethod(output_, write_, block);
    const bool failed = clearException();
    env_->DeleteLocalRef(block);
    return !failed;
}

bool LxJavaStreamIO::clearException() {
    const bool pending = env_->ExceptionCheck();
    if (pending) {
        env_->ExceptionClear();
    }
    return pending;
}

}  // namespace quillmark::jni
