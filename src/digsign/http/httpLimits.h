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

// One record for the process. Tests put shorter limits into it; nothing else changes it.
PDFSIGNER_EXPORT ServerLimits& serverLimits();

}  // namespace PDF_DigSign
