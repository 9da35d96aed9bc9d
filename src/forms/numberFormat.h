#pragma once

// For the library's own sources.

#include <optional>
#include <string>
#include <string_view>

namespace PDF_Acroform {

// The text that people see for a field's value when the field has this script: "1,234.50 EUR" for "1234.5".
// Only calls of AFNumber_Format and AFPercent_Format are understood. There is no value when it isn't certain
// what text the script makes.
std::optional<std::u16string> formattedValue(const std::u16string& value, std::u16string_view script);

}  // namespace PDF_Acroform
