#pragma once

#include <openssl/pkcs12.h>

#include <string>

namespace PDF_DigSign {

// Whether the container opens within a few seconds. It says itself how much work its password costs, which
// may be hours.
bool opensSoon(const PKCS12& container, const std::string& password);

}  // namespace PDF_DigSign
