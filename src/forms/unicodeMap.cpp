#include "forms/unicodeMap.h"

#include <iterator>
#include <limits>
#include <vector>

#include "forms/lookText.h"
#include "pdfbase/syntax/tokens.h"
#include "platform/textEncoding.h"

namespace PDF_Acroform {

using namespace PDF_Base;

namespace {

std::uint32_t codeIn(std::string_view bytes) {
    std::uint32_t code = 0;
    for (const char byte : bytes) {
        code = code << 8 | static_cast<unsigned char>(byte);
    }
    return code;
}

}  // namespace

// An entry is "<code> <text>", "<first> <last> <text>" or "<first> <last> [<text> <text> ...]".
UnicodeMap::UnicodeMap(std::string_view toUnicode) {
    std::vector<std::uint32_t> codes;  // those of the entry
    std::size_t needed = std::numeric_limits<std::size_t>::max();
    bool isList = false;
    ByteCursor cursor(toUnicode);
    for (std::string token = readToken(cursor); !token.empty(); token = readToken(cursor)) {
        const std::string bytes = token == "<" ? readHexString(cursor) : std::string();
        if (token == "beginbfchar" || token == "beginbfrange") {
            needed = token == "beginbfchar" ? 1 : 2;
            codes.clear();
        } else if (token == "[" || token == "]") {
            isList = token == "[";
            codes.resize(isList ? codes.size() : 0);
        } else if (token == "<" && codes.size() < needed) {
            codes.push_back(codeIn(bytes));
        } else if (token == "<") {
            constexpr std::size_t longest = 16;  // no ligature is longer
            const std::u16string text = quillmark::decodeText(bytes.substr(0, longest), "UTF-16BE").value();
            ranges_[codes.front()] = {isList ? codes.front() : codes.back(), text};
            codes.front() += 1;
            codes.resize(isList ? codes.size() : 0);
        }
    }
}

std::u16string UnicodeMap::textOf(std::string_view codes) const {
    std::u16string text;
    for (; !codes.empty(); codes.remove_prefix(std::min<std::size_t>(codes.size(), 2))) {
        const std::uint32_t code = codeIn(codes.substr(0, 2));
        const auto behind = ranges_.upper_bound(code);
        const auto range = behind == ranges_.begin() ? ranges_.end() : std::prev(behind);
        if (range == ranges_.end() || code > range->second.last || range->second.text.empty()) {
            text += u'\uFFFD';
        } else {
            text += range->second.text;
            text.back() = static_cast<char16_t>(text.back() + (code - range->first));
        }
    }
    return text;
}

}  // namespace PDF_Acroform
