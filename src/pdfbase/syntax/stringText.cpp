/*
 * Writes bytes as PDF string objects, brackets included. Both functions take any bytes and reserve
 * their memory first; empty input gives "<>" or "()".
 */
#include "pdfbase/syntax/stringText.h"

#include "platform/hexText.h"

namespace PDF_Base {

std::string hexadecimalString(std::string_view bytes) {
    constexpr std::size_t bytesInLine = 80;
    std::string text = "<";
    text.reserve(bytes.size() * 2 + bytes.size() / bytesInLine + 2);
    for (std::size_t i = 0; i < bytes.size(); ++i) {
        // The line feed comes before a byte, so 80 bytes still fit in one line and the 81st starts
        // the next.
        if (i > 0 && i % bytesInLine == 0) {
            text += '\n';
        }
        quillmark::appendHex(text, static_cast<unsigned char>(bytes[i]), quillmark::HexCase::upper);
    }
    return text += '>';
}

std::string literalString(std::string_view bytes) {
    constexpr std::string_view special = "\b\t\n\f\r()\\";
    constexpr std::string_view letters = "btnfr()\\";
    std::string text = "(";
    text.reserve(bytes.size() + 2);
    for (const char byte : bytes) {
        // Both lists have the same order: a line feed is at index 2 in `special`, and so is its
        // letter n.
        if (const std::size_t found = special.find(byte); found != std::string_view::npos) {
            text += '\\';
            text += letters[found];
        } else {
            text += byte;
        }
    }
    return text += ')';
}

}  // namespace PDF_Base
