#include "forms/lookFont.h"

#include <algorithm>
#include <limits>

#include "fonts/standardWidths.h"
#include "forms/fewNumbers.h"
#include "forms/lookReader.h"
#include "forms/lookText.h"
#include "pdfbase/document/document.h"
#include "pdfbase/object/documentEncoding.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/syntax/tokens.h"
#include "platform/textEncoding.h"

namespace PDF_Acroform {

using namespace PDF_Base;

namespace {

constexpr char16_t unknown = u'\uFFFD';

std::uint32_t codeIn(std::string_view bytes) {
    std::uint32_t code = 0;
    for (const char byte : bytes) {
        code = code << 8 | static_cast<unsigned char>(byte);
    }
    return code;
}

// Whether the encoding is PDFDocEncoding, in which viewers write text into forms. It has no name in a file,
// but it is the only one that tells the characters from the code 24 on.
bool isDocEncoding(PDFDictionary* encoding, PDFDocument& document) {
    const auto* const differences = entry<PDFObjectArray>(encoding, "/Differences", &document);
    const auto* const first = differences && !differences->elements.empty()
                                  ? followed<PDFNumeric>(differences->elements.front().get(), &document)
                                  : nullptr;
    return first && first->getInt() == 24;
}

}  // namespace

LookFont::LookFont(PDFDictionary* font, PDFDocument& document, std::int64_t& left) {
    constexpr std::size_t longestMap = 1 << 20;
    const std::string name = nameOf(font, "/BaseFont", &document).value_or("");
    isDingbats_ = name == "/ZapfDingbats";
    // Some viewers show no marks of ZapfDingbats when the font names an encoding, because such an encoding
    // has only letters.
    isShownEverywhere_ = font && (!isDingbats_ || !nameOf(font, "/Encoding", &document));
    if (nameOf(font, "/Subtype", &document) != "/Type0") {
        readCharacters(font, document);
    } else if (const auto* const stream = entry<PDFStream>(font, "/ToUnicode", &document)) {
        isLarge_ = true;
        if (left > 0 && nameOf(font, "/Encoding", &document) == "/Identity-H") {
            const bool isShort = stream->bytes().size() <= longestMap;
            const std::optional<std::string> map = isShort ? contentOf(*stream, longestMap) : std::nullopt;
            left -= static_cast<std::int64_t>(map ? map->size() : longestMap);
            readRanges(map.value_or(""));
        }
    }
    // A font that doesn't tell its widths is a standard font, or most viewers show it like Helvetica.
    const auto* standard = std::ranges::find_if(
        qmf::standardFonts, [&](const auto& known) { return name.ends_with(known.name); });
    standard = standard == qmf::standardFonts.end() ? qmf::standardFonts.begin() : standard;
    std::copy(standard->widths.begin(), standard->widths.end(), widths_.begin() + ' ');
    const std::vector<float> own = fewNumbers(font, "/Widths", &document);
    const std::int64_t firstCode = integerOf(font, "/FirstChar", &document).value_or(0);
    const auto first = static_cast<std::size_t>(std::clamp<std::int64_t>(firstCode, 0, std::ssize(widths_)));
    std::copy_n(own.begin(), std::min(own.size(), widths_.size() - first), widths_.begin() + first);
}

void LookFont::readCharacters(PDFDictionary* font, PDFDocument& document) {
    auto* const encoding = entry<PDFDictionary>(font, "/Encoding", &document);
    const std::optional<std::string> name =
        encoding ? nameOf(encoding, "/BaseEncoding", &document) : nameOf(font, "/Encoding", &document);
    std::string codes(256, '\0');
    std::ranges::generate(codes, [code = 0]() mutable { return static_cast<char>(code++); });
    characters_ = quillmark::decodeText(codes, "windows-1252").value();
    if (encoding && !name && isDocEncoding(encoding, document)) {
        std::ranges::transform(codes, characters_.begin(), [](char code) {
            const char16_t character = CDocCode().getUnicode(static_cast<unsigned char>(code));
            return character == u'?' && code != '?' ? unknown : character;
        });
    } else if (name != "/WinAnsiEncoding") {
        const char16_t last = encoding && !name ? u'\u00FF' : u'~';
        std::ranges::replace_if(
            characters_, [last](char16_t c) { return c > last; }, unknown);
    }
}

// Reads the content of a /ToUnicode. Its entries are "<code> <text>", "<first> <last> <text>" and
// "<first> <last> [<text> <text> ...]". Ligatures are left out.
void LookFont::readRanges(std::string_view toUnicode) {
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
            if (bytes.size() == sizeof(char16_t)) {
                ranges_.push_back({codes.front(), isList ? codes.front() : codes.back(),
                                   static_cast<char16_t>(codeIn(bytes))});
            }
            codes.front() += 1;
            codes.resize(isList ? codes.size() : 0);
        }
    }
    std::ranges::stable_sort(ranges_, {}, &Range::first);
}

std::u16string LookFont::textOf(std::string_view codes) const {
    std::u16string text;
    if (!characters_.empty()) {
        for (const char code : codes) {
            text += characters_[static_cast<unsigned char>(code)];
        }
        return text;
    }
    for (std::size_t at = 0; at < codes.size(); at += 2) {
        const std::uint32_t code = codeIn(codes.substr(at, 2));
        const auto behind = std::ranges::upper_bound(ranges_, code, {}, &Range::first);
        const bool isKnown = behind != ranges_.begin() && code <= std::prev(behind)->last;
        text += isKnown
                    ? static_cast<char16_t>(std::prev(behind)->character + (code - std::prev(behind)->first))
                    : unknown;
    }
    return text;
}

float LookFont::widthOf(std::string_view codes) const {
    float thousandths = 0;
    for (const char code : codes) {
        thousandths += widths_[static_cast<unsigned char>(code)];
    }
    return thousandths / 1000;
}

}  // namespace PDF_Acroform
