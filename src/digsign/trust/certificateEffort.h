#pragma once

#include <chrono>

#include "digsign/export.h"

namespace PDF_DigSign {

// A limit for the time and data that all certificates of one verification may take together. Without it,
// strangers could keep us busy, because they choose the certificates, and a certificate names the servers
// that we ask. While a CertificateEffort exists, it counts the work that its thread does on certificates. A
// second CertificateEffort that the thread makes in this time shares the limits of the first. Without any
// CertificateEffort, each call of a function such as PDFCert::getChain() has limits of its own.
class PDFSIGNER_EXPORT CertificateEffort {
public:
    CertificateEffort();
    // `ofServers` is the longest time that all servers together may take.
    explicit CertificateEffort(std::chrono::milliseconds ofServers);
    ~CertificateEffort();
    CertificateEffort(const CertificateEffort&) = delete;
    CertificateEffort& operator=(const CertificateEffort&) = delete;

    // Whether certificates in the user's stores, or those that the system trusts, couldn't be read since the
    // first CertificateEffort was made, because the program has too many files open.
    bool lacksCertificates() const;

private:
    bool isOutermost_;
};

}  // namespace PDF_DigSign
