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
    std::optional<std::int32_t> whole;  // "12", but not "12.", "-.5" and what exceeds 32 bits
    float real = 0;                     // when it isn't whole
};

// The number at the start of the text.
NumberReading readNumber(std::string_view text);

// Six significant digits; with six decimals where that would need an exponent. What is no number gives 0.
PDFCORE_EXPORT std::string numberText(float value);

// True when both texts state the same value for every reader, and also when the first is not
// one word.
PDFCORE_EXPORT bool isSameNumber(std::string_view source, std::string_view written);

}  // namespace PDF_Base
