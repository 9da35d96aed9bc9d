#pragma once

// For the library's own sources.

#include <map>

#include "cmaps/cmapLookup.h"
#include "pdfbase/fonts/baseFont.h"
#include "pdfbase/object/array.h"

namespace PDF_Base {

// A font whose codes have two bytes. In an embedded font, each code stands for a glyph of the font. In a font
// that isn't embedded, each code is a UTF-16 unit, and the viewer shows the character in a Chinese, Japanese
// or Korean font of its own. The parameter of writeFont() is a std::vector<int>* with the text in UTF-16.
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

    // Returns the /W array, which tells the width of each CID. Returns null when `cidWidths` is empty.
    static PDFSmartPtr<PDFObjectArray> convertToHCIDMetrics(const std::map<int, int>& cidWidths);

private:
    // What a code of the text stands for.
    struct Shown {
        char32_t character = 0;
        std::uint16_t glyph = 0;
        int cid = 0;
        int width = 0;
    };
    char32_t shownCharacter(const icu::UnicodeString& text, int& position) const;
    int cidOf(char32_t character) const;  // only for a font that isn't embedded
    PDFSmartPtr<PDFDictionary> collectionEntry() const;
    void writeCidFont(PDFDictionary& font);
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
};

}  // namespace PDF_Base
