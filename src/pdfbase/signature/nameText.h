#pragma once

#include <openssl/x509.h>

#include <string>

namespace PDF_Base {

// The entries of the name in stored order, as in "C=JP,CN=Someone". Nothing is escaped: for display only.
std::u16string textOfName(const X509_NAME* name);

}  // namespace PDF_Base
