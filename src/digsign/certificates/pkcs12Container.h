#pragma once

// Opening PKCS#12 containers, for the project's own sources; not installed.

#include <initializer_list>
#include <iosfwd>
#include <optional>
#include <string>
#include <vector>

#include "digsign/export.h"
#include "platform/cryptoObjects.h"

namespace PDF_DigSign {

// The whole input from its start, whatever its current position. Empty when the input cannot be read.
std::string readWhole(std::istream& in);

// Returns a source from which libcrypto can read the bytes. The bytes must outlive this source. Returns null
// when libcrypto can't take so many bytes.
quillmark::BioOwner memoryOver(const std::string& bytes);

// Returns the decoded content of the first PEM block of this kind (PEM_STRING_...). Returns an empty text
// when there is no such block, or when the block can't be decoded.
std::string contentOfPem(const std::string& text, const char* kind);

enum class Pkcs12Obstacle { none, locked, costly, severalPeople };

struct Pkcs12Content {
    Pkcs12Obstacle obstacle = Pkcs12Obstacle::none;  // with any other value, the rest is empty
    // The key that signs. When no key has a certificate, this is the first key. Null when there is no key.
    quillmark::KeyOwner key = nullptr;
    quillmark::X509Owner certificate = nullptr;       // the key's certificate; null when there is none
    std::vector<quillmark::KeyOwner> otherKeys = {};  // keys for encryption, former keys and the like
    quillmark::X509StackOwner others = nullptr;
};

// Opens the container with the first password that fits. libcrypto expects passwords in UTF-8.
Pkcs12Content openPkcs12(const std::string& bytes,
                         std::initializer_list<std::optional<std::string>> passwords);

// Returns an English text that says why nobody can sign with the file. The password is in UTF-8.
PDFSIGNER_EXPORT std::string pkcs12Failure(std::istream& file, const std::string& password);

}  // namespace PDF_DigSign
