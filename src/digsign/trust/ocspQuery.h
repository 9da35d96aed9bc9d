#pragma once

#include <openssl/x509.h>

#include <cstdint>
#include <optional>
#include <string>

#include "digsign/trust/revocationSources.h"
#include "platform/cryptoObjects.h"

namespace PDF_DigSign {

// `none` means that there is no answer, or that the answer proves nothing.
enum class OcspAnswer { none, good, revokedOrUnknown };

struct OcspReply {
    OcspAnswer answer = OcspAnswer::none;
    std::optional<std::int64_t> made = {};
    // An old answer tells only what was revoked some time ago. It is given only for a time before it was
    // made, or when it revokes the certificate.
    bool isOld = false;
    // The certificate of the responder that signed the answer; null when the issuer itself signed it.
    quillmark::X509Owner responder = nullptr;
};

// Asks an OCSP responder whether a certificate is revoked, or was revoked at the given time. With
// `withNonce`, the question has a nonce, a random number that the answer should repeat. Most responders don't
// repeat it. An answer without the nonce counts until the date that it names as its end, but for ten days at
// most. When it names no such date, it counts for one day.
OcspReply askOcsp(const std::string& address, const X509& certificate, const X509& issuer, bool withNonce,
                  const RevocationTime& time);

}  // namespace PDF_DigSign
