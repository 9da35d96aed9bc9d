#pragma once

#include "digsign/export.h"
#include "platform/httpClient.h"

namespace PDF_DigSign {

// How long the servers named by certificates and settings may take, and how much they may send.
struct ServerLimits {
    quillmark::HttpLimits query;           // time stamps and OCSP
    quillmark::HttpLimits list;            // CRLs, also by LDAP
    std::chrono::milliseconds revocation;  // OCSP and CRLs, in one verification together
};

// The limits of this process. Only tests change them, to shorter ones.
PDFSIGNER_EXPORT ServerLimits& serverLimits();

}  // namespace PDF_DigSign
