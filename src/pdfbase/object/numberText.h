#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "pdfbase/syntax/byteCursor.h"
#include "pdfbase/syntax/numbers.h"

namespace PDF_Base {

class PDFNumeric;

// The text that the writer puts for the number: its source text when it has one.
PDFCORE_EXPORT std::string numberText(const PDFNumeric& number);

// Reads the number at the start of the text and returns its length in bytes, or 0 when there is none. "12"
// gives an integer. "12.", "-.5" and integers beyond 32 bits give a real, which keeps its source text where
// needed.
PDFCORE_EXPORT std::size_t readNumber(std::string_view text, PDFNumeric& number);

// Reads the number at a cursor. When there is no number, returns false and leaves the cursor where it was.
bool readNumber(ByteCursor& cursor, PDFNumeric& number);

}  // namespace PDF_Base
