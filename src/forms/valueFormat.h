#pragma once

// For the library's own sources.

#include <string>
#include <string_view>

#include "forms/numberFormat.h"

namespace PDF_Acroform {

// Returns the text to write for a field's value when the field has this script: "1,234.50 EUR" for "1234.5".
// When the script is empty, this is the value itself. Dates and times stay as they are stored.
FormattedText formattedValue(const std::u16string& value, std::u16string_view script, NumberStyle wanted);

// Whether the text of a look shows the value in the format that the script gives it. For example, "1 Mar
// 2024" shows the value "2024-03-01" when the script formats dates. In cases of doubt, the result is false.
bool showsFormatted(std::u16string_view look, std::u16string_view value, std::u16string_view script);

// Whether both texts have the same characters when blanks don't count.
bool isSameText(std::u16string_view one, std::u16string_view other);

}  // namespace PDF_Acroform
