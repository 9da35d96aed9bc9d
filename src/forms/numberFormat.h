#pragma once

// For the library's own sources.

#include <string>
#include <string_view>

namespace PDF_Acroform {

// What people see of a field's value by the script of its form: "1,234.50 EUR" for "1234.5". Only the two
// functions that all viewers know for numbers count; by any other script it is the value itself.
std::u16string formattedValue(const std::u16string& value, std::u16string_view script);

}  // namespace PDF_Acroform
