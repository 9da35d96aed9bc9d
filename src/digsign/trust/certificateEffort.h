#pragma once

#include <chrono>

#include "digsign/export.h"

namespace PDF_DigSign {

// What all certificates of one verification may cost together: strangers chose them, and the servers that
// they name. While one of these exists, it counts what its thread finds out about certificates, and one that
// is made meanwhile joins it. Without any, each question has limits of its own.
class PDFSIGNER_EXPORT CertificateEffort {
public:
    CertificateEffort();
    explicit CertificateEffort(std::chrono::milliseconds ofServers);  // which may take only so long
    ~CertificateEffort();
    CertificateEffort(const CertificateEffort&) = delete;
    CertificateEffort& operator=(const CertificateEffort&) = delete;

private:
    bool isOutermost_;
};

}  // namespace PDF_DigSign
