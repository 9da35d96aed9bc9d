#include "fonts/singleByteCodes.h"

#include <algorithm>
#include <array>

namespace qmf {

namespace {

// The characters of the codes 0x80 to 0x9F. All other codes are the same as in Unicode.
constexpr std::array<char16_t, 32> upperControls = {
    0x20AC, 0,      0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0,      0x017D, 0,      0,      0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0,      0x017E, 0x0178};

bool isUnicode(char32_t code) {
    return (code >= 0x20 && code < 0x7F) || (code >= 0xA0 && code <= 0xFF);
}

}  // namespace

char32_t windows1252Character(std::uint8_t code) {
    switch (code) {
        case 0xA0:
            return U' ';
        case 0xAD:
            return U'-';
        default:
            break;
    }
    if (isUnicode(code)) {
        return code;
    }
    return code >= 0x80 && code < 0xA0 ? upperControls[code - 0x80U] : 0;
}

std::optional<std::uint8_t> windows1252CodeOf(char32_t character) {
    if (isUnicode(character)) {
        return static_cast<std::uint8_t>(character);
    }
    const auto* const found = std::find(upperControls.begin(), upperControls.end(), character);
    return character == 0 || found == upperControls.end()
               ? std::nullopt
               : std::optional(static_cast<std::uint8_t>(0x80 + (found - upperControls.begin())));
}

}  // namespace qmf
