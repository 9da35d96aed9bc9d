#pragma once

// Date texts and validity periods, for the project's own sources; not installed.

#include <openssl/x509.h>

#include <cstdint>
#include <string>

#include "digsign/export.h"

namespace PDF_DigSign {

// Seconds since 1970 of a text as PDFCert::isValid() takes it; now, when the text is null, tells no date or
// one before 1970.
PDFSIGNER_EXPORT std::int64_t instantOfDate(const char* date);

// The date as it is stored, the year always with four digits. Empty for null.
std::string dateText(const ASN1_TIME* time);

// False also when the certificate's own dates cannot be read.
bool isValidAt(const X509& certificate, std::int64_t instant);

}  // namespace PDF_DigSign
