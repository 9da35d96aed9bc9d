/*
 * Returns ICU text as a std::string of UTF-8 bytes.
 */
#pragma once

#include <unicode/unistr.h>

#include <string>

inline std::string utf8(const icu::UnicodeString& text) {
    std::string bytes;
    return text.toUTF8String(bytes);
}
