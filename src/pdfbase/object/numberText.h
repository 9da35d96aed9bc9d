#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "pdfbase/syntax/byteCursor.h"
#include "pdfbase/syntax/numbers.h"

namespace PDF_Base {

class PDFNumeric;

// Returns the text that PDFWriter writes for the number. Some numbers keep their source text, which is the
// text from which they were read. For such a number, PDFWriter writes the source text.
PDFCORE_EXPORT std::string numberText(const PDFNumeric& number);

// Reads the number at the start of the text and returns its length in bytes, or 0 when there is none. "12"
// gives an integer. "12.", "-.5" and integers that don't fit in a std::int32_t give a real. The real keeps
// its source text when the value alone may be less exact.
PDFCORE_EXPORT std::size_t readNumber(std::string_view text, PDFNumeric& number);

// Reads the number at a cursor. When there is no number, returns false and leaves the cursor where it was.
bool readNumber(ByteCursor& cursor, PDFNumeric& number);

}  // namespace PDF_Base
