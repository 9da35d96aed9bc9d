#pragma once

#include <openssl/x509.h>

#include <string>

namespace PDF_DigSign {

// `none`: no answer that proves anything.
enum class OcspAnswer { none, good, revokedOrUnknown };

// Asks an OCSP responder about a certificate. Without a nonce, which some responders do not support, only the
// dates of an answer tell that it is new.
OcspAnswer askOcsp(const std::string& address, const X509& certificate, const X509& issuer, bool withNonce);

}  // namespace PDF_DigSign
