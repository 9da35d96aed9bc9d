#pragma once

// The input of the operations on signed documents.

#include <cstdint>
#include <iosfwd>
#include <string>

#include "signmodule/records/settingValues.h"
#include "signmodule/records/topics.h"

namespace PdfDigSigSub {

// A PDF document. When the document is protected, `password` or `key` opens it.
struct InputPdf {
    std::istream& stream;
    const char* password = nullptr;    // in the encoding of narrowEncoding(); null for none
    const WynCertInfo* key = nullptr;  // null, or names a certificate of the user's store by its fingerprint
    // Receives the reason when the document can't be opened, as an English sentence. May be null.
    std::string* reason = nullptr;
    Topic* topic = nullptr;  // receives what that reason is about; may be null
};

// How to check a certificate and its chain.
struct CertificateChecks {
    std::uint32_t flags = 0;                 // WynVerifyFlags
    const char* crlCacheFolder = nullptr;    // null: no cache, whatever the flags say
    const char* directoryServers = nullptr;  // LDAP servers, as in "ldap://a/,ldap://b/"; may be null
};

}  // namespace PdfDigSigSub
