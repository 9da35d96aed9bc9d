#pragma once

// What the workers behind WynModuleImpl's operations are given. Only for this library's sources.

#include <cstdint>
#include <iosfwd>

#include "signmodule/records/settingValues.h"

namespace PdfDigSigSub {

// A PDF document, with what opens it if it is protected.
struct InputPdf {
    std::istream& stream;
    const char* password = nullptr;    // narrow; null for none
    const WynCertInfo* key = nullptr;  // null, or names a certificate of the user's store by its fingerprint
};

// How to check a certificate and its chain. The stored flags are filled in already, and there is a cache
// folder only when the flags ask for one.
struct CertificateChecks {
    std::uint32_t flags = 0;                 // WynVerifyFlags
    const char* crlCacheFolder = nullptr;    // null: no cache
    const char* directoryServers = nullptr;  // LDAP addresses, joined with ","; null: none
};

}  // namespace PdfDigSigSub
