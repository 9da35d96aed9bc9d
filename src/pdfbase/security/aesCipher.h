#pragma once

#include <memory>

#include "pdfbase/export.h"

namespace PDF_Base {

// AES in ECB, CBC or one-bit cipher feedback mode. The results are numbers of bytes (encryptBlocks and
// decryptBlocks: bits) or one of the codes below. Input and output may be the same buffer.
//
//   -1  the mode isn't supported
//   -2  the direction is neither 0 nor 1
//   -3  the key-length code is wrong
//   -4  no key was given
//   -5  init() hasn't succeeded, or libcrypto has failed
//   -6  init() was called for the other direction; encryptPadded() returns -5 then
//   -7  the data are damaged: their length is no multiple of 16, or the padding is wrong; encryptPadded()
//       returns it when the result would have more than 2^31 - 1 bytes
class PDFCORE_EXPORT AESCipher {
public:
    AESCipher();
    ~AESCipher();
    AESCipher(AESCipher&&) noexcept;
    AESCipher& operator=(AESCipher&&) noexcept;

    // mode: 0 ECB, 1 CBC, 2 one-bit cipher feedback; direction: 0 encrypt, 1 decrypt; keyLengthCode: 0, 1 or
    // 2 for 16, 24 or 32 bytes; vector: 16 bytes, or null for zeros. Returns 0 or a code.
    int init(int mode, int direction, const char* key, int keyLengthCode, const char* vector);

    // The next two functions take whole blocks. Each call begins with the vector.
    int encryptBlocks(const char* input, int bits, char* output);
    int decryptBlocks(const char* input, int bits, char* output);

    // encryptPadded() adds padding to a whole content, which makes it 1 to 16 bytes longer. decryptPadded()
    // removes the padding again. For an empty content, both write nothing and return 0. Each call begins with
    // the vector.
    int encryptPadded(const char* input, int length, char* output);
    int decryptPadded(const char* input, int length, char* output);

    // CBC for data that arrive in pieces: each call goes on where the last call ended. encryptChained() and
    // decryptChained() take only whole blocks, and return how many bytes they took. encryptChainedFinal()
    // takes the rest, usually 0 to 15 bytes, and makes a whole block by padding. It also takes 16 bytes, but
    // adds no padding then. decryptChainedFinal() takes a block with padding, and removes the padding.
    int encryptChained(const char* input, int length, char* output);
    int encryptChainedFinal(const char* input, int length, char* output);
    int decryptChained(const char* input, int length, char* output);
    int decryptChainedFinal(const char* input, int length, char* output);

private:
    struct State;
    int readiness(int direction) const;  // 0, -5 or -6
    int blocks(int direction, const char* input, int bits, char* output);
    int chained(int direction, const char* input, int length, char* output);

    std::unique_ptr<State> state_;  // null until init succeeds
};

}  // namespace PDF_Base
