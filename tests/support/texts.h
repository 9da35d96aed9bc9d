#pragma once

#include <gtest/gtest.h>

#include <cstdint>
#include <string>
#include <vector>

// Small functions for texts and files in memory.

// How often a text contains a part.
inline int countOf(const std::string& text, const std::string& part) {
    int count = 0;
    for (std::size_t at = text.find(part); at != std::string::npos; at = text.find(part, at + 1)) {
        ++count;
    }
    return count;
}

// Replaces the last occurrence of `from`, which must be there.
inline std::string replaced(std::string text, const std::string& from, const std::string& to) {
    const std::size_t at = text.rfind(from);
    EXPECT_NE(at, std::string::npos) << from;
    return at == std::string::npos ? text : text.replace(at, from.size(), to);
}

inline std::string repeated(const std::string& text, int count) {
    std::string result;
    for (int i = 0; i < count; ++i) {
        result += text;
    }
    return result;
}

// Both functions return the number in `width` bytes. The highest byte comes first in bigEndian(), and last in
// littleEndian().
inline std::string bigEndian(std::uint64_t value, int width) {
    std::string bytes;
    while (width-- > 0) {
        bytes += static_cast<char>(value >> 8 * width);
    }
    return bytes;
}
inline std::string littleEndian(std::uint64_t value, int width) {
    const std::string bytes = bigEndian(value, width);
    return {bytes.rbegin(), bytes.rend()};
}

// An element of ASN.1. Certificates and signatures consist of such elements. The length always takes four
// bytes.
inline std::string tagged(int tag, const std::string& value) {
    return std::string{static_cast<char>(tag), '\x84'} + bigEndian(value.size(), 4) + value;
}

inline std::vector<std::uint8_t> bytesOf(const std::string& text) {
    return {text.begin(), text.end()};
}
