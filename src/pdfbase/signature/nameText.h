#pragma once

#include <openssl/x509.h>

#include <string>

namespace PDF_Base {

// Returns the entries of the name in stored order, as in "C=JP,CN=Someone". The text is only for display,
// because commas in the values aren't escaped.
std::u16string textOfName(const X509_NAME* name);

}  // namespace PDF_Base
