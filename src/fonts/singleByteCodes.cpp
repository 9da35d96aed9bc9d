#include "fonts/singleByteCodes.h"

#include <algorithm>
#include <array>

namespace qmf {

namespace {

// Those of the codes 0x80 to 0x9F; all others are the codes of Unicode.
constexpr std::array<char16_t, 32> upperControls = {
    0x20AC, 0,      0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0,      0x017D, 0,      0,      0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0,      0x017E, 0x0178};

}  // namespace

char32_t windows1252Character(std::uint8_t code) {
    if (code < 0x20 || code == 0x7F) {
        return 0;
    }
    return code >= 0x80 && code < 0xA0 ? upperControls[code - 0x80U] : code;
}

std::optional<std::uint8_t> windows1252CodeOf(char32_t character) {
    if (character == 0) {
        return std::nullopt;
    }
    if (character < 0x100) {
        const auto code = static_cast<std::uint8_t>(character);
        return windows1252Character(code) == character ? std::optional(code) : std::nullopt;
    }
    const auto* const found = std::find(upperControls.begin(), upperControls.end(), character);
    return found == upperControls.end()
               ? std::nullopt
               : std::optional(static_cast<std::uint8_t>(0x80 + (found - upperControls.begin())));
}

}  // namespace qmf
