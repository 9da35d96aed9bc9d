#pragma once

// Date texts and validity periods, for the project's own sources; not installed.

#include <openssl/x509.h>

#include <cstdint>
#include <string>

#include "digsign/export.h"

namespace PDF_DigSign {

// Returns the seconds from 1970 to a date. `date` is YYYYMMDDHHMMSS, in UTC or with a zone such as "+0900"
// behind it. Null, a text without a date, and a date before 1970 give the current time.
PDFSIGNER_EXPORT std::int64_t instantOfDate(const char* date);

// The date as it is stored, the year always with four digits. Empty for null.
std::string dateText(const ASN1_TIME* time);

// Whether the certificate is valid at the instant; false also when its dates cannot be read.
bool isValidAt(const X509& certificate, std::int64_t instant);

}  // namespace PDF_DigSign
