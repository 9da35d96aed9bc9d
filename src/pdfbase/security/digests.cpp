// libcrypto does the work. In many encrypted documents, each object has a key of its own, which is a digest
// of a few bytes. So the algorithms are looked up once for the process, and each thread reuses one context.

#include "pdfbase/security/digests.h"

#include <algorithm>

#include "pdfbase/object/failure.h"
#include "platform/cryptoStartup.h"
#include "platform/digest.h"
#include "platform/threadObject.h"

namespace PDF_Base {
namespace {

const EVP_MD* fetch(const char* name) {
    quillmark::startCrypto();
    // The algorithm is never freed: other static objects may still need it while the process ends.
    const EVP_MD* digest = EVP_MD_fetch(nullptr, name, nullptr);
    if (!digest) {
        throw Failure(Failure::SECURITY, std::string("no digest ") + name);
    }
    return digest;
}

template <std::size_t size>
std::array<char, size> digestOf(quillmark::Digest& digest, std::initializer_list<std::string_view> pieces) {
    for (const std::string_view piece : pieces) {
        digest.add(piece);
    }
    const std::vector<unsigned char> bytes = digest.result();
    if (bytes.size() != size) {
        throw Failure(Failure::SECURITY, "digest failed");
    }
    std::array<char, size> result;
    std::ranges::copy(bytes, result.begin());
    return result;
}

template <std::size_t size>
void copyDigest(const std::array<char, size>& digest, char* out, int outLength) {
    std::copy_n(digest.begin(), std::clamp<int>(outLength, 0, size), out);
}

}  // namespace

std::array<char, 16> md5(std::initializer_list<std::string_view> pieces) {
    static const EVP_MD* const algorithm = fetch("MD5");
    quillmark::Digest& digest = quillmark::threadObject([] { return quillmark::Digest(algorithm); });
    return digestOf<16>(digest, pieces);
}

std::array<char, 20> sha1(std::initializer_list<std::string_view> pieces) {
    static const EVP_MD* const algorithm = fetch("SHA1");
    quillmark::Digest& digest = quillmark::threadObject([] { return quillmark::Digest(algorithm); });
    return digestOf<20>(digest, pieces);
}

void MD5Digest::digest(const char* data, unsigned short length, char* out, int outLength) const {
    copyDigest(md5({{data, length}}), out, outLength);
}

void SHA1Digest::digest(const char* data, int length, char* out, int outLength) const {
    copyDigest(sha1({{data, static_cast<std::size_t>(std::max(length, 0))}}), out, outLength);
}

}  // namespace PDF_Base
