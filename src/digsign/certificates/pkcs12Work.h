#pragma once

// For the project's own sources; not installed.

#include <openssl/pkcs12.h>

#include <iosfwd>
#include <string>
#include <vector>

#include "digsign/export.h"
#include "platform/cryptoObjects.h"

namespace PDF_DigSign {

// Whether the container opens within a few seconds. It says itself how much work its password costs, which
// may be hours.
bool opensSoon(const PKCS12& container, const std::string& password);

// Whether that is why the file isn't opened. The password is in UTF-8.
PDFSIGNER_EXPORT bool takesTooLongToOpen(std::istream& file, const std::string& password);

// All of them; libcrypto itself only gives the first.
std::vector<quillmark::KeyOwner> keysIn(const PKCS12& container, const std::string& password);

}  // namespace PDF_DigSign
