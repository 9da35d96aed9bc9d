#pragma once

#include <jni.h>

#include "signmodule/callback/LxNNStreamIO.h"

namespace quillmark::jni {

// A java.io.InputStream and a java.io.OutputStream for the module, during one native call. An exception that
// they throw is cleared and becomes a failure of the operation. The stream isn't used any more after a
// failure, so that no document with a gap is made. A null input is empty. A null output drops everything, as
// WynClientXml needs it.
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
    // Makes the output pass on the bytes that it keeps. False when this or an earlier write failed.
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
    // The array for reading, which is used again. Each write needs a new array, because the Java stream may
    // keep it.
    jbyteArray block_ = nullptr;
    int blockSize_ = 0;
    bool inputBroken_ = false;
    bool outputBroken_ = false;
};

}  // namespace quillmark::jni
