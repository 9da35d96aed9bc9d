#pragma once

#include <cstdint>

// Conversion between the double-byte codes of Shift_JIS and the JIS codes in the charset tables. A JIS code
// consists of a row and a cell. Lead bytes from F0 to FC give the rows 7F to 98, which JIS doesn't have.
// These rows are for user-defined characters and IBM's extensions.

namespace quillmark {

// Returns the JIS code of a Shift_JIS code, or 0 when the number is no Shift_JIS code. A single byte stays as
// it is.
constexpr std::uint32_t sjisToJis(std::uint32_t code) {
    const std::uint32_t high = code >> 8 & 0xFF;
    const std::uint32_t low = code & 0xFF;
    if (high == 0) {
        return low;
    }
    const bool leads = (high >= 0x81 && high <= 0x9F) || (high >= 0xE0 && high <= 0xFC);
    if (!leads || low < 0x40 || low > 0xFC || low == 0x7F) {
        return 0;
    }
    const std::uint32_t row = (2 * (high >= 0xE0 ? high - 0x40 : high) - 0xE1) & 0xFF;
    const std::uint32_t cell = low - 0x40 - (low > 0x7F ? 1 : 0);
    return cell < 94 ? row * 256 + cell + 0x21 : (row + 1) * 256 + (cell - 94) + 0x21;
}

// Returns the Shift_JIS code of a JIS code, or 0 when the JIS code is outside of rows 0x21 to 0x98. A single
// byte stays as it is. The cell isn't checked, since codes come from tables.
constexpr std::uint32_t jisToSjis(std::uint32_t code) {
    code &= 0xFFFF;
    if (code <= 0xFF) {
        return code;
    }
    if (code < 0x2121 || code > 0x987E) {
        return 0;
    }
    const std::uint32_t row = (code - 0x2121) >> 8;
    std::uint32_t low = ((code - 0x2121) & 0xFF) + 0x40 + (row % 2 ? 94 : 0);
    low += low >= 0x7F ? 1 : 0;
    std::uint32_t high = (row >> 1) + 0x81;
    high += high >= 0xA0 ? 0x40 : 0;
    return high << 8 | (low & 0xFF);
}

static_assert(sjisToJis(0x8140) == 0x2121 && sjisToJis(0x889F) == 0x3021 && sjisToJis(0xFCFC) == 0x987E);
static_assert(jisToSjis(0x2121) == 0x8140 && jisToSjis(0x3021) == 0x889F && jisToSjis(0x987E) == 0xFCFC);

}  // namespace quillmark
