#pragma once

// For the library's own sources.

#include <string>
#include <string_view>

namespace PDF_Acroform {

struct FormattedText {
    std::u16string text;
    bool isCertain = true;  // false when viewers may show something else, such as another number
};

// Whether the value is a number that may come from somebody who writes a comma before the decimals, such as
// "99,50" and "250.000".
bool mayBeInCommaStyle(std::u16string_view value);

// Whether this text, which the script writes for a number, has commas between thousands.
bool writesThousandsComma(std::u16string_view text, std::u16string_view script);

// Returns the text to write for a number when the field has this script. Only calls of AFNumber_Format and
// AFPercent_Format are understood. The text has all decimals that somebody may have typed. When people have
// seen the number as the script writes it (`isShown`), it is rounded, but loses no cents, and no half that
// viewers may round up or down. For other scripts, and when the value may mean another number, returns the
// value as it is.
FormattedText formattedNumber(const std::u16string& value, std::u16string_view script, bool isShown);

// Whether the text of a look shows the number as the script writes it. Viewers may differ in how they round a
// half, and in what they write between the digits. A script that isn't understood may write words around the
// number, round it to cents, and hide a zero.
bool showsNumber(std::u16string_view look, std::u16string_view value, std::u16string_view script);

// The characters from 0 to 9 in the text.
std::u16string digitsOf(std::u16string_view text);

}  // namespace PDF_Acroform
