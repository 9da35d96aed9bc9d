#pragma once

// For the library's own sources.

#include <openssl/pkcs12.h>

#include <vector>

#include "platform/cryptoObjects.h"

namespace PDF_DigSign {

// The keys and certificates of a PKCS#12 container, in the order of the container.
struct Pkcs12Bags {
    enum class State { open, locked, costly };

    // Reads the container. The state becomes `locked` when the password is wrong or the container is damaged.
    // It becomes `costly` when reading would take more than a few seconds: the container itself sets the
    // amount of work, which may take hours.
    Pkcs12Bags(PKCS12& container, const char* password);

    State state = State::locked;
    std::vector<quillmark::KeyOwner> keys;
    std::vector<quillmark::X509Owner> certificates;
};

}  // namespace PDF_DigSign
