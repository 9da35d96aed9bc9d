#pragma once

// For the library's own sources.

#include <openssl/pkcs12.h>

#include <vector>

#include "platform/cryptoObjects.h"

namespace PDF_DigSign {

// The keys and certificates of a PKCS#12 container, in its order.
struct Pkcs12Bags {
    enum class State { open, locked, costly };

    // The container itself sets how much work it takes to check its password and to read its keys, which may
    // be hours of work. A container that would take more than a few seconds is `costly`.
    Pkcs12Bags(PKCS12& container, const char* password);

    State state = State::locked;
    std::vector<quillmark::KeyOwner> keys;
    std::vector<quillmark::X509Owner> certificates;
};

}  // namespace PDF_DigSign
