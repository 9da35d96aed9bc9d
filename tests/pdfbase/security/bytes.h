/*
 * Turns hexadecimal text into bytes and back, so that expected values stay readable in the tests.
 */
#pragma once

#include <cctype>
#include <charconv>
#include <string>
#include <string_view>

#include "platform/hexText.h"

/* Spaces and other separators are skipped, so "2b 7e" gives two bytes. A last digit without a
   partner is dropped. */
inline std::string fromHex(std::string_view text) {
    std::string digits, bytes;
    for (const char c : text) {
        if (std::isxdigit(static_cast<unsigned char>(c))) {
            digits += c;
        }
    }
    for (std::size_t i = 0; i + 1 < digits.size(); i += 2) {
        int value = 0;
        std::from_chars(digits.data() + i, digits.data() + i + 2, value, 16);
        bytes += static_cast<char>(value);
    }
    return bytes;
}

inline std::string toHex(std::string_view bytes) {
    std::string text;
    for (const char c : bytes) {
        quillmark::appendHex(text, static_cast<unsigned char>(c), quillmark::HexCase::lower);
    }
    return text;
}
