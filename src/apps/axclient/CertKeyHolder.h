#pragma once

#include "platform/cryptoObjects.h"

namespace quillmark::client {

// The certificate that signs, with its key when the user's store has one. The two always belong together:
// both are replaced, or neither is.
class CertKeyHolder {
public:
    enum class Key { wanted, required };

    // False when the certificate has no key and one is required; the earlier certificate and key then stay.
    [[nodiscard]] bool setCertificate(X509Owner certificate, Key key);

    X509* certificate() const { return certificate_.get(); }
    EVP_PKEY* key() const { return key_.get(); }

private:
    X509Owner certificate_;
    KeyOwner key_;
};

}  // namespace quillmark::client
