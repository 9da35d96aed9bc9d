#pragma once

#include <array>
#include <fstream>
#include <istream>
#include <memory>
#include <optional>
#include <streambuf>
#include <string>

#include "pdfbase/export.h"
#include "pdfbase/security/aesCipher.h"
#include "pdfbase/security/rc4Cipher.h"

namespace PDF_Base {

// Reads a given number of encrypted bytes from another stream or from a file and hands them out decrypted.
class PDFCORE_EXPORT DecryptStreamBuf : public std::streambuf {
public:
    void setSource(std::istream* source);
    bool open(const std::string& path);
    void close();

    void setLength(int length);
    void setRC4Key(const unsigned char* key, int length);
    void setAESKey(const char* key, const char* vector);

protected:
    int_type underflow() override;

private:
    // The next two functions return the number of decrypted bytes. 0 or less ends the stream.
    int readRc4();
    int readAes();

    std::optional<RC4Cipher> rc4_;  // only the cipher in use has a value
    std::optional<AESCipher> aes_;
    int remaining_ = 0;
    std::array<char, 4096> area_;
    std::unique_ptr<std::ifstream> file_;  // set when this object has opened the source itself
    std::istream* source_ = nullptr;
};

// Nothing is read before both a key and the length are set. The initialisation vector of an AES content is
// set together with the key, and isn't read from the source.
class PDFCORE_EXPORT DecryptStream : public std::istream {
public:
    DecryptStream();
    explicit DecryptStream(std::istream* source);
    explicit DecryptStream(const char* path);
    explicit DecryptStream(const std::string& path);

    void setSource(std::istream* source);
    void open(const char* path);
    void open(const std::string& path);
    void close();

    void setLength(int length);
    void setRC4Key(const unsigned char* key, int length);
    void setAESKey(const char* key, const char* vector);  // 16 bytes each; no vector means zeros

private:
    DecryptStreamBuf buffer_;
};

}  // namespace PDF_Base
