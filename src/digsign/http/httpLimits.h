#pragma once

#include "digsign/export.h"
#include "platform/httpClient.h"

namespace PDF_DigSign {

// How long servers may take, and how much they may send.
struct ServerLimits {
    quillmark::HttpLimits query;           // requests with short answers, such as time stamps and OCSP
    quillmark::HttpLimits list;            // CRLs, also by LDAP
    std::chrono::milliseconds revocation;  // all requests for OCSP and CRLs in one verification
    quillmark::HttpLimits verifying;       // requests to a server that itself verifies a signature
};

// The limits of this process. Only tests change them.
PDFSIGNER_EXPORT ServerLimits& serverLimits();

// The limits for a server that probably won't answer, or whose answer isn't necessary.
quillmark::HttpLimits withLittlePatience(quillmark::HttpLimits limits);

}  // namespace PDF_DigSign
