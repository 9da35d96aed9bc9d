#pragma once

// The search for a certificate's issuers; for the library's own sources.

#include <cstdint>
#include <vector>

#include "digsign/certificates/PDFCert.h"
#include "platform/cryptoObjects.h"

namespace PDF_DigSign {

struct FoundChain {
    std::vector<quillmark::X509Owner> members;  // copies, the certificate itself first
    int verdict = 0;        // 0 incomplete, 1 up to a self-signed certificate, 2 up to a trusted root
    bool isInDate = false;  // complete, and every member counts at the instant
};

// Searches the issuers of a certificate. They are taken from `extraCerts` and from the PKCS#12 file that the
// certificate came with, then from the user's stores; the network is not asked. Only the stores say what is
// trusted. Every member is signed by the next, and none is weak. A way through authorities that are valid at
// the instant is preferred; a trusted root may also have been renewed since. Revocation is not looked at.
// Certificates in `avoided` are not used as issuers. `certificate` must not be empty.
FoundChain findChain(const PDFCert& certificate, const std::vector<PDFCert>& extraCerts, std::int64_t instant,
                     const std::vector<PDFCert>& avoided = {});

}  // namespace PDF_DigSign
