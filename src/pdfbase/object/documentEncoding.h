#pragma once

#include <unicode/unistr.h>

#include <string>

#include "pdfbase/export.h"

namespace PDF_Base {

// PDFDocEncoding, the one-byte encoding of PDF text strings. Tabs and line ends stand for themselves.
class PDFCORE_EXPORT CDocCode {
public:
    // Gives "?" for a byte that stands for nothing.
    char16_t getUnicode(unsigned char byte) const;
    bool pfGetPdfDocChar(char16_t unit, char& byte) const;
    // Appends the text's bytes. Stops and returns false at the first unit that has no byte in this encoding.
    bool IsPdfDocCode(const icu::UnicodeString& text, std::string& bytes) const;
};

}  // namespace PDF_Base
