#pragma once

#include "platform/cryptoObjects.h"

namespace quillmark::client {

// The certificate that signs, and its private key when the user's store has the key. setCertificate()
// replaces both or neither, so the key always belongs to the certificate.
class CertKeyHolder {
public:
    enum class Key { wanted, required };

    // Returns false when `certificate` is null, or when a key is required and the user's store has none for
    // the certificate. The earlier certificate and key then stay.
    [[nodiscard]] bool setCertificate(X509Owner certificate, Key key);

    X509* certificate() const { return certificate_.get(); }
    EVP_PKEY* key() const { return key_.get(); }

private:
    X509Owner certificate_;
    KeyOwner key_;
};

}  // namespace quillmark::client
