#pragma once

#include <openssl/x509.h>

#include <cstdint>
#include <optional>
#include <string>

namespace PDF_DigSign {

// `none`: no answer that proves anything.
enum class OcspAnswer { none, good, revokedOrUnknown };

// Asks an OCSP responder whether a certificate is revoked, or was at a date. An answer without our nonce,
// which most responders don't support, must be at most a day old.
OcspAnswer askOcsp(const std::string& address, const X509& certificate, const X509& issuer, bool withNonce,
                   std::optional<std::int64_t> date);

}  // namespace PDF_DigSign
