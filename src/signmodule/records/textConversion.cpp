#include "signmodule/records/textConversion.h"

#include <charconv>

#include "platform/hexText.h"
#include "portability/narrowText.h"

namespace PdfDigSigSub {

std::string narrowOf(const WynWString& text) {
    return quillmark::utf16ToNarrow(viewOf(text));
}

WynWString wideOf(std::string_view narrow) {
    return quillmark::narrowToUtf16(narrow).c_str();
}

std::u16string hexOf(std::string_view bytes) {
    const std::string digits = quillmark::hexText(
        {reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size()}, quillmark::HexCase::upper);
    return {digits.begin(), digits.end()};
}

std::string bytesOfHex(std::u16string_view digits) {
    std::string bytes;
    bytes.reserve(digits.size() / 2);
    for (; digits.size() >= 2; digits.remove_prefix(2)) {
        const char pair[] = {digits[0] < 0x80 ? static_cast<char>(digits[0]) : '\0',
                             digits[1] < 0x80 ? static_cast<char>(digits[1]) : '\0'};
        unsigned char byte = 0;
        std::from_chars(pair, pair + 2, byte, 16);
        bytes += static_cast<char>(byte);
    }
    return bytes;
}

}  // namespace PdfDigSigSub
