#include "platform/digests.h"

#include "platform/cryptoStartup.h"

namespace quillmark {

const EVP_MD* digestByKind(int kind) {
    switch (kind) {
        case 1:
            return EVP_sha256();
        case 2:
            return EVP_sha384();
        case 3:
            return EVP_sha512();
        default:
            return EVP_sha1();
    }
}

const EVP_MD* digestBySize(std::size_t size) {
    for (int kind = 0; kind <= 3; ++kind) {
        const EVP_MD* digest = digestByKind(kind);
        if (static_cast<std::size_t>(EVP_MD_get_size(digest)) == size) {
            return digest;
        }
    }
    return nullptr;
}

std::vector<unsigned char> digestOf(const EVP_MD* digest, std::span<const unsigned char> data) {
    startCrypto();
    std::vector<unsigned char> result(EVP_MAX_MD_SIZE);
    unsigned int size = 0;
    if (!digest || EVP_Digest(data.data(), data.size(), result.data(), &size, digest, nullptr) != 1) {
        size = 0;
    }
    result.resize(size);
    return result;
}

}  // namespace quillmark
