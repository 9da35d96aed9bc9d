#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "pdfbase/export.h"

namespace PDF_Base {

class PDFNumeric;

// Numbers in the syntax of PDF files: digits with at most one sign and one point, never an exponent. The
// locale has no influence.

// Six significant digits; with six decimals where that would need an exponent. What is no number gives 0.
PDFCORE_EXPORT std::string numberText(float value);
// The source text when the number carries one.
PDFCORE_EXPORT std::string numberText(const PDFNumeric& number);

// Reads the number at the start of the text and returns the bytes it takes, 0 when there is none. "12" gives
// an integer; "12.", "-.5" and what exceeds 32 bits a real, which keeps its source text where needed.
PDFCORE_EXPORT std::size_t readNumber(std::string_view text, PDFNumeric& number);

// True when both texts state the same value, and also when the first is no number at all.
PDFCORE_EXPORT bool isSameNumber(std::string_view source, std::string_view written);

}  // namespace PDF_Base
