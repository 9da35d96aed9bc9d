#pragma once

// Date texts and validity periods, for the project's own sources; not installed.

#include <openssl/x509.h>

#include <cstdint>
#include <string>

#include "digsign/export.h"

namespace PDF_DigSign {

// Returns the seconds from 1970 to a date, which is written as for PDFCert::isValid(). Returns the current
// time when the text is null or has no date, and for dates before 1970.
PDFSIGNER_EXPORT std::int64_t instantOfDate(const char* date);

// The date as it is stored, the year always with four digits. Empty for null.
std::string dateText(const ASN1_TIME* time);

// Whether the certificate is valid at the instant; false also when its dates cannot be read.
bool isValidAt(const X509& certificate, std::int64_t instant);

}  // namespace PDF_DigSign
