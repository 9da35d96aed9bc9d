/*
 * Shuffles the 256 byte values by the key, then combines each data byte with one value drawn from
 * the table, by XOR. The table and both positions stay in the object between calls, so pieces must
 * come in the order of the data; the crypt() that takes a key works on a temporary cipher instead.
 */
#include "pdfbase/security/rc4Cipher.h"

#include <numeric>
#include <utility>

namespace PDF_Base {

RC4Cipher::RC4Cipher(const unsigned char* key, int keyLength) {
    setKey(key, keyLength);
}

void RC4Cipher::setKey(const unsigned char* key, int keyLength) {
    i_ = j_ = 0;
    keyed_ = key && keyLength > 0;
    if (!keyed_) {
        return;
    }
    std::iota(permutation_.begin(), permutation_.end(), std::uint8_t{0});
    std::uint8_t j = 0;
    for (int k = 0; k < 256; ++k) {
        // A short key repeats: with 5 bytes, k = 7 uses key[2].
        j = static_cast<std::uint8_t>(j + permutation_[k] + key[k % keyLength]);
        std::swap(permutation_[k], permutation_[j]);
    }
}

int RC4Cipher::crypt(char* buffer, int length) {
    if (!keyed_) {
        return 0;
    }
    std::uint8_t i = i_;
    std::uint8_t j = j_;
    for (int k = 0; k < length; ++k) {
        const std::uint8_t a = permutation_[++i];
        j = static_cast<std::uint8_t>(j + a);
        const std::uint8_t b = permutation_[j];
        permutation_[i] = b;
        permutation_[j] = a;
        buffer[k] = static_cast<char>(buffer[k] ^ permutation_[static_cast<std::uint8_t>(a + b)]);
    }
    i_ = i;
    j_ = j;
    return 0;
}

int RC4Cipher::crypt(const unsigned char* key, int keyLength, char* buffer, int length) const {
    return RC4Cipher(key, keyLength).crypt(buffer, length);
}

}  // namespace PDF_Base
