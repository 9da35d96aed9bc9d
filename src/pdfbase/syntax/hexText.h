#pragma once

#include <string>
#include <string_view>

#include "platform/hexText.h"

namespace PDF_Base {

using quillmark::hexDigitValue;

// Returns the bytes that the hexadecimal digits stand for. Reading ends at the first other character.
// `skipLineFeeds` allows line feeds between the digits. A single digit at the end counts as if 0 followed.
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
