#pragma once

// The digests of signatures, for the project's own sources; not installed.

#include <openssl/evp.h>

#include <cstddef>
#include <span>
#include <string_view>
#include <vector>

#include "platform/export.h"
#include "platform/owner.h"

namespace quillmark {

// The algorithm for a number that the product's interfaces use: 1 SHA-256, 2 SHA-384, 3 SHA-512. Any other
// number means SHA-1.
QUILLMARK_PLATFORM_EXPORT const EVP_MD* digestByKind(int kind);

// The algorithm whose result has this length: 20, 32, 48 or 64 bytes. Null for any other length.
QUILLMARK_PLATFORM_EXPORT const EVP_MD* digestBySize(std::size_t size);

// The digest of the data. Empty when `digest` is null or libcrypto fails.
QUILLMARK_PLATFORM_EXPORT std::vector<unsigned char> digestOf(const EVP_MD* digest,
                                                              std::span<const unsigned char> data);

// The digest of data that arrives in blocks. After a failure every add() returns false, and the result is
// empty. After result(), the same object can make another digest, which is quicker than with a new object.
class QUILLMARK_PLATFORM_EXPORT Digest {
public:
    explicit Digest(const EVP_MD* algorithm);  // with null, everything fails

    bool add(std::string_view block);
    [[nodiscard]] std::vector<unsigned char> result();

private:
    void start();

    const EVP_MD* algorithm_;
    Owner<EVP_MD_CTX, EVP_MD_CTX_free> context_;
    bool started_ = false;
    bool good_ = false;
};

}  // namespace quillmark
