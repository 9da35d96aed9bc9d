#include "fonts/fontInfo.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cstdlib>
#include <tuple>

#include "fonts/faceSearch.h"
#include "fonts/fontSubset.h"
#include "fonts/installedFace.h"
#include "fonts/singleByteCodes.h"
#include "fonts/standardWidths.h"

namespace qmf {

namespace {

int resultFor(bool wantsBold, bool wantsItalic, bool isBold, bool isItalic) {
    if ((!wantsBold || isBold) && (!wantsItalic || isItalic)) {
        return FOUND;
    }
    return isBold ? ONLY_BOLD : isItalic ? ONLY_ITALIC : ONLY_REGULAR;
}

struct StandardFamily {
    std::string_view name;
    std::array<std::string_view, 4> styles;  // regular, bold, italic, bold italic
};

constexpr std::array<StandardFamily, 5> standardFamilies = {
    {{"Helvetica", {"Helvetica", "Helvetica-Bold", "Helvetica-Oblique", "Helvetica-BoldOblique"}},
     {"Times", {"Times-Roman", "Times-Bold", "Times-Italic", "Times-BoldItalic"}},
     {"Courier", {"Courier", "Courier-Bold", "Courier-Oblique", "Courier-BoldOblique"}},
     {"Symbol", {"Symbol", "Symbol", "Symbol", "Symbol"}},
     {"ZapfDingbats", {"ZapfDingbats", "ZapfDingbats", "ZapfDingbats", "ZapfDingbats"}}}};

const StandardFamily* standardFamily(const icu::UnicodeString& name) {
    const auto* const found =
        std::find_if(standardFamilies.begin(), standardFamilies.end(), [&name](const StandardFamily& family) {
            return name.caseCompare(icu::UnicodeString::fromUTF8(family.name), U_FOLD_CASE_DEFAULT) == 0;
        });
    return found == standardFamilies.end() ? nullptr : found;
}

bool hasOwnCodes(const StandardFont& font) {
    return font.name == "Symbol" || font.name == "ZapfDingbats";
}

// Sorts the faces, the most similar to the wanted style first. The right weight counts more than the right
// slant, since bold is harder to simulate.
void sortByDistance(std::vector<FaceFile>& faces, int weight, bool italic) {
    const auto distance = [weight, italic](const FaceFile& face) {
        const bool otherWeight = (face.weight >= boldWeight) != (weight >= boldWeight);
        const bool otherSlant = face.isItalic != italic;
        return std::tuple(int{otherWeight} + int{otherSlant}, otherWeight, std::abs(face.width - 100),
                          std::abs(face.weight - weight), std::string_view(face.path), face.index);
    };
    std::sort(faces.begin(), faces.end(),
              [&distance](const FaceFile& a, const FaceFile& b) { return distance(a) < distance(b); });
}

enum Language : std::uint32_t {
    OTHER = 0,
    JAPANESE = 1U << 13,
    SIMPLIFIED_CHINESE = 1U << 26,
    TRADITIONAL_CHINESE = 1U << 2,
    KOREAN = 1U << 14,
};

// Returns the language of a font, as its code pages tell. When a font has the code pages of several
// languages, the last word of its family's name decides, such as "KR" in "Noto Sans CJK KR". Without such a
// word, the font counts as Japanese.
Language languageOf(const InstalledFace& face) {
    struct CodePage {
        std::uint32_t bits;
        Language language;
    };
    static constexpr std::array<CodePage, 4> codePages = {{{1U << 17, JAPANESE},
                                                           {1U << 18, SIMPLIFIED_CHINESE},
                                                           {1U << 20, TRADITIONAL_CHINESE},
                                                           {1U << 19 | 1U << 21, KOREAN}}};
    const std::uint32_t bits = face.signature().codePages[0];
    Language language = OTHER;
    int count = 0;
    for (const CodePage& page : codePages) {
        if ((bits & page.bits) != 0) {
            language = page.language;
            ++count;
        }
    }
    if (count < 2) {
        return language;
    }
    const std::string& family = face.file().family;
    const std::string word = family.substr(family.rfind(' ') + 1);
    return word == "SC"                   ? SIMPLIFIED_CHINESE
           : word == "TC" || word == "HK" ? TRADITIONAL_CHINESE
           : word == "KR"                 ? KOREAN
                                          : JAPANESE;
}

std::uint8_t charSetOf(Language language) {
    switch (language) {
        case JAPANESE:
            return 0x80;
        case KOREAN:
            return 0x81;
        case SIMPLIFIED_CHINESE:
            return 0x86;
        case TRADITIONAL_CHINESE:
            return 0x88;
        default:
            return 0;
    }
}

std::string utf8Of(const icu::UnicodeString& text) {
    std::string bytes;
    return text.toUTF8String(bytes);
}

}  // namespace

CFS_FontInfo::CFS_FontInfo() = default;
CFS_FontInfo::~CFS_FontInfo() = default;

int CFS_FontInfo::FS_CreateFont(const char16_t* family, int weight, bool italic) {
    standard_ = nullptr;
    face_ = nullptr;
    const icu::UnicodeString name(family ? family : u"");
    const bool bold = weight >= boldWeight;
    if (const StandardFamily* const known = standardFamily(name)) {
        const std::size_t style = (bold ? 1U : 0U) + (italic ? 2U : 0U);
        standard_ = std::find_if(standardFonts.begin(), standardFonts.end(),
                                 [&](const StandardFont& font) { return font.name == known->styles[style]; });
        const bool hasStyle = !hasOwnCodes(*standard_);
        return resultFor(bold, italic, bold && hasStyle, italic && hasStyle);
    }
    constexpr int regularWeight = 400;
    std::vector<FaceFile> faces = findFaces(utf8Of(name));
    sortByDistance(faces, weight > 0 ? weight : regularWeight, italic);
    for (const FaceFile& face : faces) {
        face_ = InstalledFace::open(face);
        if (face_) {
            return resultFor(bold, italic, face.weight >= boldWeight, face.isItalic);
        }
    }
    return NOTHING_OPENED;
}

FontType CFS_FontInfo::FS_GetFontType() const {
    return standard_ ? STANDARD_FONT : face_ ? face_->type() : NO_FONT;
}

std::string CFS_FontInfo::FS_GetPSName() const {
    return standard_ ? std::string(standard_->name) : face_ ? face_->postScriptName() : std::string();
}

icu::UnicodeString CFS_FontInfo::FS_GetFamilyName() const {
    return icu::UnicodeString::fromUTF8(standard_ ? standard_->name.substr(0, standard_->name.find('-'))
                                        : face_   ? std::string_view(face_->file().family)
                                                  : std::string_view());
}

int CFS_FontInfo::weight() const {
    return face_ ? face_->file().weight : 400;
}

bool CFS_FontInfo::isItalic() const {
    return standard_ ? standard_->italicAngle != 0 : face_ && face_->file().isItalic;
}

bool CFS_FontInfo::FS_IsFixedWidthFont() const {
    return standard_ ? standard_->name.starts_with("Courier") : face_ && face_->isFixedWidth();
}

std::uint32_t CFS_FontInfo::FS_GetFontLanType() const {
    return face_ ? languageOf(*face_) : OTHER;
}

FS_OUTLINETEXTMETRIC CFS_FontInfo::FS_GetOutlineTextMetrics() const {
    if (!standard_) {
        return face_ ? face_->metrics() : FS_OUTLINETEXTMETRIC();
    }
    const auto& [left, bottom, right, top] = standard_->boundingBox;
    return {.ascent = standard_->ascent,
            .descent = standard_->descent,
            .xMin = left,
            .yMin = bottom,
            .xMax = right,
            .yMax = top,
            .italicAngle = standard_->italicAngle};
}

bool CFS_FontInfo::hasSerifs() const {
    return !face_ || face_->hasSerifs();
}

FS_FONTSIGNATURE CFS_FontInfo::FS_GetTrueTypeFontSignature() const {
    return face_ ? face_->signature() : FS_FONTSIGNATURE();
}

bool CFS_FontInfo::isFontSpecific() const {
    return standard_ ? hasOwnCodes(*standard_) : face_ && !face_->hasUnicode();
}

bool CFS_FontInfo::mayEmbed() const {
    return face_ && face_->mayEmbed();
}

bool CFS_FontInfo::FS_QueryGlyphExists(char32_t character) const {
    return standard_ ? FS_GetCharWidth(character) != 0 : FS_GetTrueTypeGlyphIndex(character) != 0;
}

std::uint16_t CFS_FontInfo::FS_GetTrueTypeGlyphIndex(char32_t character) const {
    return face_ ? face_->glyphOf(character) : std::uint16_t{0};
}

int CFS_FontInfo::FS_GetCharWidth(char32_t character) const {
    if (standard_) {
        const auto code = FS_GetType1CharacterCode(character);
        return code && *code >= 32 ? standard_->widths[*code - 32U] : 0;
    }
    return face_ ? face_->widthOf(face_->glyphOf(character)) : 0;
}

std::optional<std::uint8_t> CFS_FontInfo::FS_GetType1CharacterCode(char32_t character) const {
    if (!standard_ || !hasOwnCodes(*standard_)) {
        return windows1252CodeOf(character);
    }
    const bool isOwn = character < 0x100 || (character >= 0xF020 && character <= 0xF0FF);
    return isOwn ? std::optional(static_cast<std::uint8_t>(character & 0xFF)) : std::nullopt;
}

char32_t CFS_FontInfo::characterOfCode(std::uint8_t code) const {
    return standard_ && hasOwnCodes(*standard_) ? code : windows1252Character(code);
}

std::uint16_t CFS_FontInfo::codeOfGlyph(std::uint16_t glyph) const {
    return face_ && face_->type() == CFF_WITH_CIDS ? face_->cidOf(glyph) : glyph;
}

std::vector<std::uint8_t> CFS_FontInfo::FS_GetTrueTypeEmbInfo(std::span<const std::uint16_t> glyphs) const {
    if (!face_) {
        return {};
    }
    const bool isTrueType = face_->type() == TRUETYPE_OUTLINES;
    return makeSubset(face_->file(), isTrueType ? Outlines::trueType : Outlines::cff, glyphs);
}

void FS_EnumFontFamilies(const icu::UnicodeString& family, FS_FONTENUMPROC callback, void* user) {
    if (standardFamily(family)) {
        return;
    }
    for (const FaceFile& file : facesOf(utf8Of(family))) {
        const auto face = InstalledFace::open(file);
        if (face && callback({family, charSetOf(languageOf(*face))}, user) != 0) {
            return;
        }
    }
}

std::u16string familyWith(char32_t character) {
    for (const std::string& name : familiesWith(character)) {
        const icu::UnicodeString family = icu::UnicodeString::fromUTF8(name);
        std::u16string units(family.getBuffer(), static_cast<std::size_t>(family.length()));
        CFS_FontInfo font;
        font.FS_CreateFont(units.c_str(), 0, false);
        // Characters of a CFF font with names are written as single bytes, so each needs such a code.
        const bool hasCode =
            font.FS_GetFontType() != CFF_WITH_NAMES || font.FS_GetType1CharacterCode(character).has_value();
        if (hasCode && font.mayEmbed() && font.FS_QueryGlyphExists(character)) {
            return units;
        }
    }
    return {};
}

}  // namespace qmf
