#pragma once

// The search for a certificate's issuers; only for this library's sources.

#include <vector>

#include "digsign/certificates/PDFCert.h"
#include "platform/cryptoObjects.h"

namespace PDF_DigSign {

struct FoundChain {
    std::vector<quillmark::X509Owner> members;  // copies, the certificate itself first
    int verdict = 0;  // 0 incomplete, 1 up to a self-signed certificate, 2 up to a trusted root
};

// Issuers are taken from what came with the certificate in its PKCS#12 file and from `extraCerts` first, then
// from the user's stores; the network is not asked. Every member is signed by the next. Dates and revocation
// are not looked at. `certificate` must not be empty.
FoundChain findChain(const PDFCert& certificate, const std::vector<PDFCert>& extraCerts);

}  // namespace PDF_DigSign
