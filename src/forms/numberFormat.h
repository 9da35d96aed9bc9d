#pragma once

// For the library's own sources.

#include <optional>
#include <string>
#include <string_view>

namespace PDF_Acroform {

// Returns the text that viewers write for a number when the field has this script. Only calls of
// AFNumber_Format and AFPercent_Format are understood. Returns nothing for other scripts, and when viewers
// differ: in how they round a half, and in whether "1,234" is more than a thousand.
std::optional<std::u16string> formattedNumber(const std::u16string& value, std::u16string_view script);

// Whether the text of a look is the number as the script asks for it. Viewers may differ in how they round a
// half, and in what they write between the digits. Only the same scripts are understood.
bool showsNumber(std::u16string_view look, std::u16string_view value, std::u16string_view script);

}  // namespace PDF_Acroform
