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
    bool isInDate = false;  // the chain is complete, and was valid at the `instant` given to findChain()
};

// Searches the issuers of a certificate, up to a root. The issuers may be in `extraCerts`, in the PKCS#12
// file that the certificate came with, and in the user's stores. Only roots in the stores are trusted. Each
// member of the chain is signed by the next member. Chains whose authorities were valid at the instant are
// preferred. A trusted root counts as valid, too, when it was renewed after the instant. No server is asked,
// and revocation isn't checked. Certificates in `avoided` are not used as issuers. `certificate` must not be
// empty.
FoundChain findChain(const PDFCert& certificate, const std::vector<PDFCert>& extraCerts, std::int64_t instant,
                     const std::vector<PDFCert>& avoided = {});

}  // namespace PDF_DigSign
