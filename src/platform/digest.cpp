#include "platform/digest.h"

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
    Digest whole(digest);
    whole.add({reinterpret_cast<const char*>(data.data()), data.size()});
    return whole.result();
}

Digest::Digest(const EVP_MD* algorithm) : algorithm_(algorithm) {
    startCrypto();
    context_.reset(EVP_MD_CTX_new());
}

void Digest::start() {
    if (!started_) {
        started_ = true;
        good_ = algorithm_ && context_ && EVP_DigestInit_ex2(context_.get(), algorithm_, nullptr) == 1;
    }
}

bool Digest::add(std::string_view block) {
    start();
    good_ = good_ && EVP_DigestUpdate(context_.get(), block.data(), block.size()) == 1;
    return good_;
}

std::vector<unsigned char> Digest::result() {
    start();
    std::vector<unsigned char> result(EVP_MAX_MD_SIZE);
    unsigned size = 0;
    if (!good_ || EVP_DigestFinal_ex(context_.get(), result.data(), &size) != 1) {
        size = 0;
    }
    result.resize(size);
    started_ = false;
    return result;
}

}  // namespace quillmark
