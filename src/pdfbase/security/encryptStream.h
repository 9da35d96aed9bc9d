#pragma once

#include <array>
#include <memory>
#include <optional>
#include <ostream>
#include <streambuf>
#include <string>

#include "pdfbase/export.h"
#include "pdfbase/security/aesCipher.h"
#include "pdfbase/security/rc4Cipher.h"

namespace quillmark {
class FileReplacement;
}

namespace PDF_Base {

// Encrypts what is written and passes it on to another stream or to a file. An AES content is complete only
// after finish(), which writes its last block. Without a key or a destination, nothing can be passed on: a
// flush of written bytes then fails.
class PDFCORE_EXPORT EncryptStreamBuf : public std::streambuf {
public:
    EncryptStreamBuf();
    ~EncryptStreamBuf() override;

    // setDestination() and open() first close the old destination. When it was good until then, but fails
    // now, they return false, and open() leaves the file at `path` as it is. open() also returns false when
    // it can't write to `path`.
    bool setDestination(std::ostream* destination);
    bool open(const std::string& path);
    bool close();

    void setRC4Key(const unsigned char* key, int length);
    void setAESKey(const char* key, const char* vector);
    [[nodiscard]] bool finish();

protected:
    int_type overflow(int_type character) override;
    int sync() override;

private:
    bool flush();
    void clearArea(std::size_t kept = 0);

    std::optional<RC4Cipher> rc4_;  // only the cipher in use has a value
    std::optional<AESCipher> aes_;
    std::array<char, 4096> area_;
    std::array<char, 4096> work_;
    std::unique_ptr<quillmark::FileReplacement> file_;  // set by open() only
    std::ostream* destination_ = nullptr;
};

// When this stream is closed, destroyed or given a new destination, it passes on what was written, and
// flushes the old destination. When that fails, close() sets failbit. open() and setDestination() also set
// it, unless the old destination had failed before. The last AES block isn't written: call finish() first.
// When the caller gave a stream as the destination, close() leaves that stream open, and what is written
// later still goes there.
class PDFCORE_EXPORT EncryptStream : public std::ostream {
public:
    EncryptStream();
    explicit EncryptStream(std::ostream* destination);
    explicit EncryptStream(const char* path);
    explicit EncryptStream(const std::string& path);

    void setDestination(std::ostream* destination);
    void open(const char* path);
    void open(const std::string& path);
    void close();

    void setRC4Key(const unsigned char* key, int length);
    void setAESKey(const char* key, const char* vector);  // 16 bytes each; no vector means zeros
    void finish();

private:
    EncryptStreamBuf buffer_;
};

}  // namespace PDF_Base
