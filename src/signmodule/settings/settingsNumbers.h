#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Numbers as the settings file has them, whatever the locale is.
namespace PdfDigSigSub {

// Reads the number that the text begins with. Returns 0 when the text doesn't begin with a number. "0x3f" and
// "ff" are hexadecimal, but "3f" is 3; a leading 0 means octal.
std::int32_t readNumber(std::u16string_view text);
// Returns true for a blank text, and for a text that begins with a letter and isn't a hexadecimal number,
// such as "n256" or "trust crl". For such texts, readNumber() would give a value that nobody meant.
bool lacksNumber(std::u16string_view text);
float readFloat(std::u16string_view text);

std::u16string decimalText(std::int32_t value);
std::u16string hexNumberText(std::uint32_t value);
std::u16string floatText(float value);  // "72.", "0.5", "5.000000074505806e-002"

}  // namespace PdfDigSigSub
