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

// Whether the text of a look shows the number in the value, rounded as the look rounds it. The text may have
// other words around the number. The script is the one that wrote the text; it may be one that isn't
// understood.
bool showsNumber(std::u16string_view look, std::u16string_view value, std::u16string_view script);

}  // namespace PDF_Acroform
