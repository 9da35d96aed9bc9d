#pragma once

#include <string>
#include <string_view>

namespace PDF_Base {

// The value of a hexadecimal digit in either case, else -1.
inline int hexDigitValue(char c) {
    if (c >= '0' && c <= '9') {
        return c - '0';
    }
    const char lower = static_cast<char>(c | 0x20);
    return lower >= 'a' && lower <= 'f' ? lower - 'a' + 10 : -1;
}

inline constexpr char upperHexDigits[] = "0123456789ABCDEF";

// The bytes that the digits spell, up to the first other character; a last single digit counts as its pair
// with 0. Line feeds may be skipped.
inline std::string readHexText(std::string_view digits, bool skipLineFeeds) {
    std::string bytes;
    int high = -1;
    for (char c : digits) {
        if (c == '\n' && skipLineFeeds) {
            continue;
        }
        const int value = hexDigitValue(c);
        if (value < 0) {
            break;
        }
        if (high < 0) {
            high = value;
        } else {
            bytes += static_cast<char>(high * 16 + value);
            high = -1;
        }
    }
    if (high >= 0) {
        bytes += static_cast<char>(high * 16);
    }
    return bytes;
}

}  // namespace PDF_Base
