#pragma once

#include "platform/cryptoObjects.h"

namespace quillmark::client {

// The certificate that signs, with its key when the user's store has one. The key belongs to this
// certificate, always: both are replaced together or not at all.
class CertKeyHolder {
public:
    enum class Key { wanted, required };

    // False when there is no key and one is required; everything is then as before.
    [[nodiscard]] bool setCertificate(X509Owner certificate, Key key);

    X509* certificate() const { return certificate_.get(); }
    EVP_PKEY* key() const { return key_.get(); }

private:
    X509Owner certificate_;
    KeyOwner key_;
};

}  // namespace quillmark::client
