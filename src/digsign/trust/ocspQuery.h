#pragma once

#include <openssl/x509.h>

#include <string>

#include "digsign/trust/revocationSources.h"
#include "platform/cryptoObjects.h"

namespace PDF_DigSign {

// `none` means that no answer proves anything.
enum class OcspAnswer { none, good, revokedOrUnknown };

// Asks an OCSP responder whether a certificate is revoked, or was revoked at the given time. An answer
// without our nonce, which most responders don't support, counts until its end, but for ten days at most, and
// for one day when it names no end. `responder` receives the certificate of the one who signed the answer,
// unless that was the issuer itself.
OcspAnswer askOcsp(const std::string& address, const X509& certificate, const X509& issuer, bool withNonce,
                   const RevocationTime& time, quillmark::X509Owner& responder);

}  // namespace PDF_DigSign
