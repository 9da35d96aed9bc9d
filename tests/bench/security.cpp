/*
 * Times repeated encryption and decryption of one text with RC4 and AES, and then the making of
 * many object keys from one key, with the text for decrypting prepared before the clock starts.
 */
#include <cstdio>
#include <string>

#include "measure.h"
#include "pdfbase/security/objectCipher.h"

using namespace PDF_Base;

// Measures how long it takes to encrypt and decrypt contents, and to make the keys of a document's objects.
int main() {
    const std::string key(16, 'k');
    const std::string content(1'000'000, 'x');
    constexpr int rounds = 100;
    for (const B_EncryptType method : {ENCRYPT_RC4, ENCRYPT_AES}) {
        const std::string stored = encryptContent(method, key, content);
        const double encrypting = milliseconds([&] {
            for (int i = 0; i < rounds; ++i) {
                encryptContent(method, key, content);
            }
        });
        const double decrypting = milliseconds([&] {
            for (int i = 0; i < rounds; ++i) {
                decryptContent(method, key, stored);
            }
        });
        // A round handles 1 MB, so 100 rounds in 500 ms give 100 * 1000 / 500 = 200 MB/s.
        std::printf("%s: encrypts %.0f MB/s, decrypts %.0f MB/s\n", method == ENCRYPT_AES ? "AES" : "RC4",
                    rounds * 1e3 / encrypting, rounds * 1e3 / decrypting);
    }
    // Summing and printing the sizes uses each key, so the compiler cannot drop the loop as work
    // without a result.
    std::size_t total = 0;
    const double keys = milliseconds([&] {
        for (unsigned number = 0; number < 100'000; ++number) {
            total += objectKey(key, number, 0, ENCRYPT_AES).size();
        }
    });
    std::printf("100,000 object keys: %.0f ms (%zu bytes)\n", keys, total);
}
