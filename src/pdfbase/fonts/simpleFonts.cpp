#include "pdfbase/fonts/simpleFonts.h"

#include <algorithm>
#include <stdexcept>

#include "fonts/fontInfo.h"
#include "pdfbase/fonts/creatorPort.h"
#include "pdfbase/object/entries.h"

namespace PDF_Base {

bool SimpleFont::charExists(char16_t unit) const {
    const qmf::CFS_FontInfo& info = *getCFS_FontInfo();
    return info.FS_GetType1CharacterCode(unit) && info.FS_QueryGlyphExists(unit);
}

bool SimpleFont::hasCharacter(char32_t character) const {
    return character <= 0xFFFF && charExists(static_cast<char16_t>(character));
}

std::string SimpleFont::bytesOf(const icu::UnicodeString& text) const {
    std::string bytes;
    for (int i = 0; i < text.length(); i = text.moveIndex32(i, 1)) {
        const char32_t character = static_cast<char32_t>(text.char32At(i));
        bytes += hasCharacter(character)
                     ? static_cast<char>(*getCFS_FontInfo()->FS_GetType1CharacterCode(character))
                     : ' ';
    }
    return bytes;
}

PDFString SimpleFont::convertToBytes(const icu::UnicodeString& text) {
    return PDFString(bytesOf(text));
}

float SimpleFont::getWidth(const icu::UnicodeString& text) const {
    int width = 0;
    for (const char byte : bytesOf(text)) {
        width += widthOfCode(static_cast<std::uint8_t>(byte));
    }
    return static_cast<float>(width);
}

void SimpleFont::writeFont(const std::vector<Variant>& parameters) {
    const int first = std::any_cast<int>(parameters.at(0));
    const int last = std::any_cast<int>(parameters.at(1));
    const auto& used = std::any_cast<const std::array<char, 256>&>(parameters.at(2));
    const bool onlyUsed = std::any_cast<bool>(parameters.at(3));

    const auto widths = makeObject<PDFIntArray>();
    std::vector<std::uint16_t> glyphs;
    for (int i = std::max(first, 0); i <= std::min(last, 255); ++i) {
        const auto code = static_cast<std::uint8_t>(i);
        widths->elements.push_back(used[code] || !onlyUsed ? widthOfCode(code) : 0);
        if (used[code]) {
            const qmf::CFS_FontInfo& info = *getCFS_FontInfo();
            glyphs.push_back(info.FS_GetTrueTypeGlyphIndex(info.characterOfCode(code)));
        }
    }
    writeDescriptor(*this, glyphs);
    const std::string encoding = PDFCreatorPort(getCFS_FontInfo()).getEncoding();
    putName(*this, "/Subtype", getFontType() == TRUETYPE_FONT ? "/TrueType" : "/Type1");
    putName(*this, "/BaseFont", getBaseFontName());
    putName(*this, "/Encoding", encoding.empty() ? "/Standard" : encoding);
    setValue("/FirstChar", first);
    setValue("/LastChar", last);
    put("/Widths", widths.get());
}

TrueTypeFont::TrueTypeFont(PDFDocument* document, std::unique_ptr<qmf::CFS_FontInfo> info, bool embed)
    : SimpleFont(document, std::move(info), false) {
    if (embed) {
        throw std::invalid_argument("A simple TrueType font can't be embedded");
    }
}

}  // namespace PDF_Base
