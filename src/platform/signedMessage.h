#pragma once

// For the project's own sources; not installed.

#include "platform/cryptoObjects.h"
#include "platform/export.h"

namespace quillmark {

// A PKCS#7 SignedData that waits for its content. Its signed attributes name the signer's certificate,
// because other certificates may exist for the same key, or for a key that somebody has computed to fit the
// signature. When the content comes, libcrypto adds the time and the digest of the content to the attributes.
// Returns null on failure.
QUILLMARK_PLATFORM_EXPORT Pkcs7Owner startSignedMessage(X509* certificate, EVP_PKEY* key,
                                                        const EVP_MD* digest);

}  // namespace quillmark
