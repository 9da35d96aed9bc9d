#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/export.h"

namespace quillmark {

enum class HexCase { lower, upper };

// The digit for the lowest four bits.
constexpr char hexDigit(unsigned value, HexCase letters) {
    const char digit = "0123456789ABCDEF"[value & 15];
    return letters == HexCase::upper ? digit : static_cast<char>(digit | 0x20);
}

// The value of a hexadecimal digit in upper or lower case. -1 for any other character.
constexpr int hexDigitValue(char32_t character) {
    if (character >= '0' && character <= '9') {
        return static_cast<int>(character - '0');
    }
    const char32_t lower = character | 0x20;
    return lower >= 'a' && lower <= 'f' ? static_cast<int>(lower - 'a') + 10 : -1;
}

// Both functions write each byte as two digits, without separators.
inline void appendHex(std::string& text, unsigned char byte, HexCase letters) {
    text += {hexDigit(byte >> 4U, letters), hexDigit(byte, letters)};
}
QUILLMARK_PLATFORM_EXPORT std::string hexText(std::span<const unsigned char> bytes, HexCase letters);

// The bytes that the digits stand for. The digits may be in upper or lower case. No value when there is any
// other character, or an odd number of digits.
QUILLMARK_PLATFORM_EXPORT std::optional<std::vector<unsigned char>> bytesOfHex(std::string_view digits);
// Like bytesOfHex(), but accepts any text. Each pair of characters gives one byte. In a pair, only the digits
// in front of another character count: "5x" gives 5, and "x5" gives 0. A single character at the end is left
// out.
QUILLMARK_PLATFORM_EXPORT std::string bytesOfLooseHex(std::u16string_view digits);

// The text of a URI, with each escape replaced by its character: "%41" becomes A. Anything that is no escape
// stays, and so does an escape for a byte below `lowestByte`.
QUILLMARK_PLATFORM_EXPORT std::string withoutEscapes(std::string_view uri, int lowestByte = 0);
// The text as a value in a URI: each byte is escaped that isn't a letter, a digit or one of "-._~".
QUILLMARK_PLATFORM_EXPORT std::string withEscapes(std::string_view value);

}  // namespace quillmark
