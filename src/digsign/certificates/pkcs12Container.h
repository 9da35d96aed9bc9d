#pragma once

// Opening PKCS#12 containers; only for this library's sources.

#include <initializer_list>
#include <iosfwd>
#include <optional>
#include <string>

#include "platform/cryptoObjects.h"

namespace PDF_DigSign {

// The whole input, from its start wherever it stands. Empty when it cannot be read.
std::string readWhole(std::istream& in);

// Null when there are more bytes than libcrypto can take.
quillmark::BioOwner memoryOver(const std::string& bytes);

// Not yet opened. Null when the bytes are something else.
quillmark::Pkcs12Owner containerIn(const std::string& bytes);

struct Pkcs12Content {
    quillmark::KeyOwner key;  // the one that signs, and its certificate; null when there is none
    quillmark::X509Owner certificate;
    quillmark::X509StackOwner others;
};

// Tries the passwords in turn. libcrypto takes them in UTF-8.
std::optional<Pkcs12Content> openPkcs12(const std::string& bytes,
                                        std::initializer_list<std::optional<std::string>> passwords);

}  // namespace PDF_DigSign
