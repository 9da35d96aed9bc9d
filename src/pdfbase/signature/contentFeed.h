#pragma once

#include <algorithm>
#include <array>
#include <istream>
#include <string_view>

#include "platform/cryptoObjects.h"

namespace PDF_Base {

// Digests what is written to it, with the algorithms that the SignedData names. Null when one is unknown
// and when there are more than anybody needs: each takes its time.
inline quillmark::BioOwner startDigests(PKCS7* signedData) {
    constexpr int mostAlgorithms = 16;
    if (sk_X509_ALGOR_num(signedData->d.sign->md_algs) > mostAlgorithms) {
        return nullptr;
    }
    // Given a sink of its own, libcrypto digests what is written, whether or not the content is embedded.
    quillmark::BioOwner sink(BIO_new(BIO_s_null()));
    quillmark::BioOwner digests(sink ? PKCS7_dataInit(signedData, sink.get()) : nullptr);
    if (digests) {
        sink.release();  // now the chain's end
    }
    return digests;
}

// Gives bytes to a libcrypto filter. Its write function takes an int, so larger contents go in pieces.
inline bool feedContent(BIO* content, std::string_view bytes) {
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

// The rest of a stream; false also when reading it fails or nothing was left.
inline bool feedContent(BIO* content, std::istream& in) {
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

}  // namespace PDF_Base
