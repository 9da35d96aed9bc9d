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
    std::optional<std::int32_t> whole;  // for "12", but not for "12.", "-.5" and more than 32 bits
    float real = 0;                     // the value when `whole` is empty
};

// Reads the number at the start of the text.
NumberReading readNumber(std::string_view text);

// Writes six significant digits, or six decimals where six digits would need an exponent. A value that is no
// number gives "0".
PDFCORE_EXPORT std::string numberText(float value);

// True when both texts state the same value for every reader. True also when `source` is empty or isn't a
// single word: then it states no number at all.
PDFCORE_EXPORT bool isSameNumber(std::string_view source, std::string_view written);

}  // namespace PDF_Base
