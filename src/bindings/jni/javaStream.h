#pragma once

#include <jni.h>

#include "signmodule/callback/LxNNStreamIO.h"

namespace quillmark::jni {

// Lets the module use a java.io.InputStream and a java.io.OutputStream during one native call. When one of
// the streams throws an exception, the exception is cleared and the operation fails. The stream that failed
// isn't used any more, so that no document with a gap is made. A null input counts as an empty stream. With a
// null output, everything that is written is lost.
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
    // Flushes the Java output stream. Returns false when flushing or an earlier write failed.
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
    // The array that all reads use. Each write needs a new array, because the Java stream may keep the array
    // that it gets.
    jbyteArray block_ = nullptr;
    int blockSize_ = 0;
    bool inputBroken_ = false;
    bool outputBroken_ = false;
};

}  // namespace quillmark::jni
