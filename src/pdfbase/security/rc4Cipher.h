#pragma once

#include <array>
#include <cstdint>

#include "pdfbase/export.h"

namespace PDF_Base {

// The RC4 cipher; encrypting and decrypting are the same. Data may come in pieces: each call of
// crypt(buffer, length) goes on where the call before it ended. Without a key, or with an empty key, the data
// stay as they are.
class PDFCORE_EXPORT RC4Cipher {
public:
    RC4Cipher() = default;
    RC4Cipher(const unsigned char* key, int keyLength);
    virtual ~RC4Cipher() = default;

    void setKey(const unsigned char* key, int keyLength);

    // Both functions change the bytes in the buffer, and return 0. The second function uses only the given
    // key, and has no effect on later calls of the first.
    int crypt(char* buffer, int length);
    int crypt(const unsigned char* key, int keyLength, char* buffer, int length) const;

private:
    bool keyed_ = false;
    std::array<std::uint8_t, 256> permutation_{};
    std::uint8_t i_ = 0;
    std::uint8_t j_ = 0;
};

}  // namespace PDF_Base
