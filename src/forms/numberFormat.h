#pragma once

// For the library's own sources.

#include <string>
#include <string_view>

namespace PDF_Acroform {

struct FormattedText {
    std::u16string text;
    bool isCertain = true;  // false when viewers may show something else, such as another number
};

enum class NumberStyle {
    FULL,     // as the script writes it, but with all decimals that somebody may have typed
    ROUNDED,  // as the script writes it, but with all cents and halves
    PLAIN     // like FULL, but without what people may take for thousands: "12500" for "12,500"
};

// Returns the text to write for a number when the field has this script. Only calls of AFNumber_Format and
// AFPercent_Format are understood. For other scripts, and when the value may mean another number, returns the
// value as it is.
FormattedText formattedNumber(const std::u16string& value, std::u16string_view script, NumberStyle wanted);

// Whether the script writes a comma before the decimals.
bool writesDecimalComma(std::u16string_view script);

// Whether the text is an amount in which the comma may stand before the decimals, and points between
// thousands, such as "99,50 EUR" and "250.000". Telephone numbers and lists such as "Ages 5,7" are none.
bool mayHaveDecimalComma(std::u16string_view text);

// Whether the text of a look shows the number as the script writes it. Viewers may differ in how they round a
// half, and in what they write between the digits. A script that isn't understood may write words around the
// number, round it to cents, and hide a zero.
bool showsNumber(std::u16string_view look, std::u16string_view value, std::u16string_view script);

// The characters from 0 to 9 in the text.
std::u16string digitsOf(std::u16string_view text);

}  // namespace PDF_Acroform
