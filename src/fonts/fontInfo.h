#pragma once

#include <unicode/unistr.h>

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "fonts/export.h"

namespace qmf {

class InstalledFace;
struct StandardFont;

enum FontType : int {
    NO_FONT = 1,
    TRUETYPE_OUTLINES = 2,
    CFF_WITH_NAMES = 3,
    CFF_WITH_CIDS = 4,
    STANDARD_FONT = 5,  // one of the 14 fonts that every PDF viewer has
};

// The results of opening a font. A number below 0 means that bold or italic was wanted, but is missing. The
// number tells which style was taken instead.
enum CreateResult : int {
    FOUND = 0,
    ONLY_REGULAR = -5,
    ONLY_BOLD = -6,
    ONLY_ITALIC = -7,
    NOTHING_OPENED = 18
};

// A face with this weight or more is bold.
inline constexpr int boldWeight = 600;

// Lengths are in thousandths of the font size, the angle is in degrees counterclockwise.
struct FS_OUTLINETEXTMETRIC {
    int ascent = 0;
    int descent = 0;  // below the base line, so negative
    int averageWidth = 0;
    int maximumWidth = 0;
    int xMin = 0;
    int yMin = 0;
    int xMax = 0;
    int yMax = 0;
    int italicAngle = 0;
};

// The characters that a face claims to have, in the bits of the OpenType table OS/2.
struct FS_FONTSIGNATURE {
    std::array<std::uint32_t, 4> unicodeRanges{};
    std::array<std::uint32_t, 2> codePages{};
};

// An installed font, or one of the 14 standard fonts, which need no file. The font is opened by family,
// weight and slant. The object gives its names, metrics and glyphs, and font programs to embed. A character
// is a whole code point, also beyond U+FFFF. Only one thread at a time may use an object.
class QMFONT_EXPORT CFS_FontInfo {
public:
    CFS_FontInfo();
    ~CFS_FontInfo();
    CFS_FontInfo(const CFS_FontInfo&) = delete;
    CFS_FontInfo& operator=(const CFS_FontInfo&) = delete;

    // Of all faces of the family, opens the one that is most similar to the wanted style. When the family
    // isn't installed, a similar family may replace it. Returns a CreateResult. A weight of 0 or less stands
    // for regular.
    int FS_CreateFont(const char16_t* family, int weight, bool italic);

    // When no font is open, the type is NO_FONT, and the results of the functions below mean nothing.
    FontType FS_GetFontType() const;
    std::string FS_GetPSName() const;
    icu::UnicodeString FS_GetFamilyName() const;
    int weight() const;  // 400 for regular, 700 for bold
    bool isItalic() const;
    bool hasSerifs() const;  // true also for standard fonts, and when the font doesn't tell it
    bool FS_IsFixedWidthFont() const;
    // Returns a number in which the bit of the font's language is set: bit 13 for Japanese, 26 for simplified
    // Chinese, 2 for traditional Chinese, 14 for Korean. Returns 0 for all other languages.
    std::uint32_t FS_GetFontLanType() const;
    FS_OUTLINETEXTMETRIC FS_GetOutlineTextMetrics() const;
    FS_FONTSIGNATURE FS_GetTrueTypeFontSignature() const;
    // Whether the font has characters of its own instead of those of Unicode.
    bool isFontSpecific() const;
    // Whether the font's licence allows to embed it in documents. Returns false for the standard fonts.
    bool mayEmbed() const;

    bool FS_QueryGlyphExists(char32_t character) const;
    std::uint16_t FS_GetTrueTypeGlyphIndex(char32_t character) const;
    // The width in thousandths of the font size, without the fraction.
    int FS_GetCharWidth(char32_t character) const;

    // The code of a character in a font whose codes are single bytes. This is the code of windows-1252.
    // Symbol and ZapfDingbats have codes of their own. For them, the characters U+0000 to U+00FF and U+F020
    // to U+F0FF stand for the code in their last byte. There is no value when there is no such code, even if
    // the font has a glyph for the character.
    std::optional<std::uint8_t> FS_GetType1CharacterCode(char32_t character) const;
    // Returns the character that viewers show for a code of windows-1252, or 0 when they show none. For
    // example, the no-break space is shown as a blank. For Symbol and ZapfDingbats, returns the code itself.
    char32_t characterOfCode(std::uint8_t code) const;
    // The code of a glyph in an embedded font with codes of two bytes: its CID when the font has CIDs, else
    // its index.
    std::uint16_t codeOfGlyph(std::uint16_t glyph) const;

    // Makes a font program with these glyphs: a TrueType file in which they keep their indices, or the CFF
    // table alone. The result is empty for the standard fonts. Throws a std::runtime_error when the font
    // program can't be made.
    std::vector<std::uint8_t> FS_GetTrueTypeEmbInfo(std::span<const std::uint16_t> glyphs) const;

private:
    friend class GlyphArranger;

    const StandardFont* standard_ = nullptr;
    std::unique_ptr<InstalledFace> face_;
};

struct FS_LOGFONT {
    icu::UnicodeString faceName;
    std::uint8_t charSet = 0;  // 0x80 Japanese, 0x81 Korean, 0x86 and 0x88 simplified and traditional Chinese
};

// Calls the function for each installed face of the family that can be opened, until the function returns a
// number other than 0. Does nothing for the families of the standard fonts.
using FS_FONTENUMPROC = int (*)(const FS_LOGFONT& font, void* user);
QMFONT_EXPORT void FS_EnumFontFamilies(const icu::UnicodeString& family, FS_FONTENUMPROC callback,
                                       void* user);

// Returns the family of an installed font that can show the character in a document and may be embedded. The
// result is empty when there is none.
QMFONT_EXPORT std::u16string familyWith(char32_t character);

}  // namespace qmf
