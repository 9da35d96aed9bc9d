#pragma once

#include <algorithm>
#include <array>
#include <istream>
#include <string_view>

#include "platform/cryptoObjects.h"

namespace PDF_Base {

// Writes bytes to a BIO, which is what libcrypto has for streams. BIO_write() takes the length as an int, so
// larger contents are written in pieces.
[[nodiscard]] inline bool feedContent(BIO* content, std::string_view bytes) {
    constexpr std::size_t largest = 1 << 30;
    while (!bytes.empty()) {
        const int size = static_cast<int>(std::min(bytes.size(), largest));
        if (BIO_write(content, bytes.data(), size) != size) {
            return false;
        }
        bytes.remove_prefix(static_cast<std::size_t>(size));
    }
    return true;
}

// Writes the rest of a stream to a BIO. Returns false when reading or writing fails, or when nothing was left
// in the stream.
[[nodiscard]] inline bool feedContent(BIO* content, std::istream& in) {
    std::array<char, 1 << 16> piece;
    bool any = false;
    while (in.read(piece.data(), piece.size()), in.gcount() > 0) {
        any = true;
        if (!feedContent(content, std::string_view(piece.data(), static_cast<std::size_t>(in.gcount())))) {
            return false;
        }
    }
    return any && in.eof() && !in.bad();
}

// Returns the digest of what was written to a chain of BIOs so far. The digest still belongs to the BIO that
// makes it. Returns null when no BIO of the chain makes a digest.
inline EVP_MD_CTX* digestIn(BIO& content) {
    BIO* const filter = BIO_find_type(&content, BIO_TYPE_MD);
    EVP_MD_CTX* digest = nullptr;
    return filter && BIO_get_md_ctx(filter, &digest) == 1 ? digest : nullptr;
}

inline quillmark::DigestContextOwner copyOfDigest(BIO& content) {
    const EVP_MD_CTX* const digest = digestIn(content);
    quillmark::DigestContextOwner copy(digest ? EVP_MD_CTX_new() : nullptr);
    return copy && EVP_MD_CTX_copy_ex(copy.get(), digest) == 1 ? std::move(copy) : nullptr;
}

}  // namespace PDF_Base
