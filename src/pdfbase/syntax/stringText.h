#pragma once

#include <string>
#include <string_view>

#include "pdfbase/export.h"

// The two forms in which a PDF file may hold a string.
namespace PDF_Base {

PDFCORE_EXPORT std::string hexadecimalString(std::string_view bytes);  // <...>, in lines of up to 160 digits
PDFCORE_EXPORT std::string literalString(std::string_view bytes);      // (...), with escapes

}  // namespace PDF_Base
