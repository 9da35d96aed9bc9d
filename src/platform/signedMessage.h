#pragma once

// For the project's own sources; not installed.

#include "platform/cryptoObjects.h"
#include "platform/export.h"

namespace quillmark {

// Returns a PKCS#7 SignedData that waits for its content, or null on failure. Its signed attributes name the
// signer's certificate. Otherwise somebody could replace this certificate by another one that also fits the
// signature, such as a second certificate for the same key. When the content comes, libcrypto adds the time
// and the digest of the content to the attributes.
QUILLMARK_PLATFORM_EXPORT Pkcs7Owner startSignedMessage(X509* certificate, EVP_PKEY* key,
                                                        const EVP_MD* digest);

}  // namespace quillmark
