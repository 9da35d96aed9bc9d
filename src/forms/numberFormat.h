#pragma once

// For the library's own sources.

#include <string>
#include <string_view>

namespace PDF_Acroform {

// The text that people see for a field's value when the field has this script: "1,234.50 EUR" for "1234.5".
// Only the two functions for numbers that all viewers know have an effect; with any other script the text is
// the value itself.
std::u16string formattedValue(const std::u16string& value, std::u16string_view script);

}  // namespace PDF_Acroform
