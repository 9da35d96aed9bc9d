#pragma once

#include <string>
#include <string_view>

#include "platform/hexText.h"

namespace PDF_Base {

using quillmark::hexDigitValue;

// The bytes that the digits spell, up to the first other character; a single digit at the end counts as if 0
// followed. Line feeds may be skipped.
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
