#pragma once

// For the project's own sources; not installed.

#include "platform/cryptoObjects.h"
#include "platform/export.h"

namespace quillmark {

// A PKCS#7 SignedData that waits for its content. The signature also covers which certificate is the
// signer's: other certificates may exist for the same key, or for a key that somebody has computed to fit the
// signature. Since there are signed attributes, libcrypto adds the time and the digest of the content. The
// result is null on failure.
QUILLMARK_PLATFORM_EXPORT Pkcs7Owner startSignedMessage(X509* certificate, EVP_PKEY* key,
                                                        const EVP_MD* digest);

}  // namespace quillmark
