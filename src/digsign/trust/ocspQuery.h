#pragma once

#include <openssl/x509.h>

#include <cstdint>
#include <optional>
#include <string>

#include "platform/cryptoObjects.h"

namespace PDF_DigSign {

// `none`: no answer that proves anything.
enum class OcspAnswer { none, good, revokedOrUnknown };

// Asks an OCSP responder whether a certificate is revoked, or was at a date. An answer without our nonce,
// which most responders don't support, must be at most a day old. `responder` receives the certificate of
// somebody who answers in the issuer's name.
OcspAnswer askOcsp(const std::string& address, const X509& certificate, const X509& issuer, bool withNonce,
                   std::optional<std::int64_t> date, quillmark::X509Owner& responder);

}  // namespace PDF_DigSign
