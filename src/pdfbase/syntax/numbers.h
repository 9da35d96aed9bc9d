#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "pdfbase/export.h"

namespace PDF_Base {

// Numbers in the syntax of PDF files: digits with at most one sign and one point, never an exponent. The
// locale has no influence.

struct NumberReading {
    std::size_t length = 0;  // the bytes that the number takes, 0 when there is none
    std::size_t digits = 0;
    // The value when the number is written without a point and fits into 32 bits, as in "12".
    std::optional<std::int32_t> whole;
    float real = 0;  // the value when `whole` is empty
};

// Reads the number at the start of the text.
NumberReading readNumber(std::string_view text);

// Returns the value, rounded to six significant digits. Where this form would need an exponent, returns the
// value with six decimals instead. Infinity and NaN give "0".
PDFCORE_EXPORT std::string numberText(float value);

// Returns true when `written` can replace `source`, the text of a number in a file, because every program
// reads the same value from both. A `source` such as "1-2" gives false, because programs understand it in
// different ways. An empty `source`, or one with white space or delimiters, gives true: such a text must
// never be written as a number.
PDFCORE_EXPORT bool isSameNumber(std::string_view source, std::string_view written);

}  // namespace PDF_Base
