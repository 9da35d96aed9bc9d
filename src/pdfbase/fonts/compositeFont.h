#pragma once

// For the library's own sources.

#include <map>
#include <utility>

#include "cmaps/cmapLookup.h"
#include "fonts/glyphArranger.h"
#include "pdfbase/fonts/baseFont.h"
#include "pdfbase/fonts/textPiece.h"
#include "pdfbase/object/array.h"

namespace PDF_Base {

// A font whose codes have two bytes. In an embedded font, each code stands for a glyph of the font. A glyph
// may have several codes, each of which stands for another text: where the font arranges letters, "ि" stands
// in front of "म" on the page, but behind it in a text that people copy. In a font that isn't embedded, each
// code is a UTF-16 unit, and the viewer shows the character in a Chinese, Japanese or Korean font of its own.
// The parameter of writeFont() is a std::vector<int>* with the text in UTF-16.
class PDFCORE_EXPORT CJKFont : public BaseFont {
public:
    CJKFont(PDFDocument* document, std::unique_ptr<qmf::CFS_FontInfo> info, bool vertical, bool embed);

    int getFontType() const override { return COMPOSITE_FONT; }
    // Half of a surrogate pair can't be looked up. For such a unit, returns true when the font is embedded.
    bool charExists(char16_t unit) const override;
    bool hasCharacter(char32_t character) const override;
    PDFString convertToBytes(const icu::UnicodeString& text) override;
    float getWidth(const icu::UnicodeString& text) const override;
    void writeFont(const std::vector<Variant>& parameters) override;

    ArrangedText arrange(const icu::UnicodeString& piece);  // see textPiece.h
    // The glyphs of a piece that the font arranges; nothing when it can't.
    std::vector<qmf::PlacedGlyph> placedGlyphs(const icu::UnicodeString& piece) const;

    // Returns the /W array, which tells the width of each CID. Returns null when `cidWidths` is empty.
    static PDFSmartPtr<PDFObjectArray> convertToHCIDMetrics(const std::map<int, int>& cidWidths);

private:
    // What a code of the text stands for.
    struct Shown {
        char32_t character = 0;
        std::uint16_t glyph = 0;
        int cid = 0;
        int width = 0;
        icu::UnicodeString others;  // the characters behind the first one, as in a ligature
    };
    char32_t shownCharacter(const icu::UnicodeString& text, int& position) const;
    std::uint16_t glyphOf(char32_t character) const;
    const qmf::GlyphArranger& arranger() const;
    std::uint16_t codeFor(std::uint16_t glyph, const icu::UnicodeString& text);
    int cidOf(char32_t character) const;  // only for a font that isn't embedded
    PDFSmartPtr<PDFDictionary> collectionEntry() const;
    void writeCidFont(PDFDictionary& font);
    void writeGlyphMap(PDFDictionary& font);
    void writeEncoding();
    std::string toUnicode() const;
    // A CMap of the codes that were shown. `kind` is "bfchar" or "cidchar"; `targetOf` gives what a code
    // means.
    template <typename Target>
    std::string cmapText(const std::string& start, const std::string& kind, Target targetOf) const;

    PDFSmartPtr<PDFDictionary> cidFont_;
    std::string cmapName_;
    pr_CMapInfo cmap_{};
    std::map<std::uint16_t, Shown> shown_;  // by code
    // The codes beyond those of the font's glyphs, by glyph and text.
    std::map<std::pair<std::uint16_t, icu::UnicodeString>, std::uint16_t> furtherCodes_;
    bool isVertical_;
    mutable std::unique_ptr<qmf::GlyphArranger> arranger_;  // null until it is needed: few texts need it
};

}  // namespace PDF_Base
