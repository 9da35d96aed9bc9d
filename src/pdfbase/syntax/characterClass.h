#pragma once

// The character classes of PDF syntax. The functions take what ByteCursor gives: a byte from 0 to 255, or -1
// at the end of the input. For -1 they all return false.

#include <array>
#include <cstddef>

namespace PDF_Base {

constexpr bool isWhite(int c) {
    return c == ' ' || c == '\n' || c == '\r' || c == '\t' || c == '\f' || c == 0;
}

constexpr bool isDelimiter(int c) {
    return c == '(' || c == ')' || c == '<' || c == '>' || c == '[' || c == ']' || c == '{' || c == '}' ||
           c == '/' || c == '%';
}

// The answers of isRegular() as a table, because this function is called for most bytes of a file.
inline constexpr std::array<bool, 256> regularCharacters = [] {
    std::array<bool, 256> regular{};
    for (int c = 0; c < 256; ++c) {
        regular[static_cast<std::size_t>(c)] = !isWhite(c) && !isDelimiter(c);
    }
    return regular;
}();

constexpr bool isRegular(int c) {
    return c >= 0 && regularCharacters[static_cast<unsigned char>(c)];
}

constexpr bool isDecimalDigit(int c) {
    return c >= '0' && c <= '9';
}

}  // namespace PDF_Base
