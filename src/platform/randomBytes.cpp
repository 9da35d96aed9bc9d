/*
 * Fills a span from OpenSSL's generator and wipes it whole when a call fails, so a caller never
 * keeps a span that is only partly random.
 */
#include "platform/randomBytes.h"

#include <openssl/rand.h>

#include <algorithm>
#include <climits>

#include "platform/cryptoStartup.h"

namespace quillmark {

bool randomBytes(std::span<std::byte> bytes) {
    startCrypto();
    for (std::size_t done = 0; done < bytes.size();) {
        // RAND_bytes() takes its length as an int.
        const int part = static_cast<int>(std::min<std::size_t>(bytes.size() - done, INT_MAX));
        if (RAND_bytes(reinterpret_cast<unsigned char*>(bytes.data()) + done, part) != 1) {
            std::fill(bytes.begin(), bytes.end(), std::byte{0});
            return false;
        }
        done += static_cast<std::size_t>(part);
    }
    return true;
}

}  // namespace quillmark
