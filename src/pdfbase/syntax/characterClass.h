#pragma once

// The character classes of PDF syntax. They take what ByteCursor gives: a byte from 0 to 255, or -1 at the
// end of the input, which belongs to none of them.

namespace PDF_Base {

constexpr bool isWhite(int c) {
    return c == ' ' || c == '\n' || c == '\r' || c == '\t' || c == '\f' || c == 0;
}

constexpr bool isDelimiter(int c) {
    return c == '(' || c == ')' || c == '<' || c == '>' || c == '[' || c == ']' || c == '{' || c == '}' ||
           c == '/' || c == '%';
}

constexpr bool isRegular(int c) {
    return c >= 0 && !isWhite(c) && !isDelimiter(c);
}

constexpr bool isDecimalDigit(int c) {
    return c >= '0' && c <= '9';
}

}  // namespace PDF_Base
