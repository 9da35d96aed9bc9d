#pragma once

#include <openssl/x509.h>

#include <string>

#include "digsign/trust/revocationSources.h"
#include "platform/cryptoObjects.h"

namespace PDF_DigSign {

// `none` means that no answer proves anything.
enum class OcspAnswer { none, good, revokedOrUnknown };

// Asks an OCSP responder whether a certificate is revoked, or was revoked at the given time. Most responders
// don't support our nonce. An answer without the nonce counts until the end that it names, but for ten days
// at most. When it names no end, it counts for one day. `responder` receives the certificate of the one who
// signed the answer, unless that was the issuer itself.
OcspAnswer askOcsp(const std::string& address, const X509& certificate, const X509& issuer, bool withNonce,
                   const RevocationTime& time, quillmark::X509Owner& responder);

}  // namespace PDF_DigSign
