#pragma once

#include <memory>

#include "pdfbase/export.h"

namespace PDF_Base {

// AES in ECB, CBC or one-bit cipher feedback mode. The results are numbers of bytes (encryptBlocks and
// decryptBlocks: bits) or one of the negative codes. Input and output may be the same buffer.
//
// -1 mode not supported       -4 no key given                  -7 corrupted data: a length that is no
// multiple -2 direction not 0 or 1     -5 not initialised                  of 16, or bad padding -3 bad
// key-length code      -6 initialised for the other direction
class PDFCORE_EXPORT AESCipher {
public:
    AESCipher();
    ~AESCipher();
    AESCipher(AESCipher&&) noexcept;
    AESCipher& operator=(AESCipher&&) noexcept;

    // mode: 0 ECB, 1 CBC, 2 one-bit cipher feedback; direction: 0 encrypt, 1 decrypt; keyLengthCode: 0, 1 or
    // 2 for 16, 24 or 32 bytes; vector: 16 bytes, or null for zeros. Returns 0 or a code.
    int init(int mode, int direction, const char* key, int keyLengthCode, const char* vector);

    // Whole blocks, always beginning with the vector.
    int encryptBlocks(const char* input, int bits, char* output);
    int decryptBlocks(const char* input, int bits, char* output);

    // A whole content with its padding, beginning with the vector. The encrypted content is 1 to 16 bytes
    // longer.
    int encryptPadded(const char* input, int length, char* output);
    int decryptPadded(const char* input, int length, char* output);

    // CBC for data that arrive in pieces: each call goes on where the last one ended. The final calls take
    // the last block with its padding, which is up to 16 bytes and always 16 bytes when encrypted.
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
