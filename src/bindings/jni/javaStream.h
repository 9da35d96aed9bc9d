#pragma once

#include <jni.h>

#include "signmodule/callback/LxNNStreamIO.h"

namespace quillmark::jni {

// A java.io.InputStream and a java.io.OutputStream for the module, during one native call. Exceptions of
// theirs are cleared and become a failure of the operation: once a stream has thrown, it is not asked again,
// so that no document with a gap comes about. A null input is empty, a null output drops everything.
class LxJavaStreamIO final : public PdfDigSigSub::LxNNStreamIO {
public:
    LxJavaStreamIO(JNIEnv* env, jobject input, jobject output);
    LxJavaStreamIO(const LxJavaStreamIO&) = delete;
    LxJavaStreamIO& operator=(const LxJavaStreamIO&) = delete;
    ~LxJavaStreamIO();

    bool isReadable() override { return input_ != nullptr; }
    bool isWritable() override { return output_ != nullptr; }
    int read(char* buffer, int size) override;
    int write(const char* data, int size) override;
    // Has the output pass on what it keeps. False when that failed, or anything before.
    [[nodiscard]] bool finish();

private:
    int readBlock(char* buffer, int size);
    bool writeBlock(const char* data, int size);
    bool clearException();

    JNIEnv* env_;
    jobject input_;
    jobject output_;
    jmethodID read_ = nullptr;
    jmethodID write_ = nullptr;
    jmethodID flush_ = nullptr;
    jbyteArray block_ = nullptr;  // for reading; what was written may be kept by its stream
    int blockSize_ = 0;
    bool inputBroken_ = false;
    bool outputBroken_ = false;
};

}  // namespace quillmark::jni
