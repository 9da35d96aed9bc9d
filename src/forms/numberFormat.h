#pragma once

// For the library's own sources.

#include <optional>
#include <string>
#include <string_view>

namespace PDF_Acroform {

// Returns the text that people see for a field's value when the field has this script: "1,234.50 EUR" for
// "1234.5". When the script is empty, this is the value itself. Only calls of AFNumber_Format and
// AFPercent_Format are understood. Returns nothing when it isn't certain what text the script makes.
std::optional<std::u16string> formattedValue(const std::u16string& value, std::u16string_view script);

}  // namespace PDF_Acroform
