#pragma once

// For the library's own sources.

#include "pdfbase/fonts/baseFont.h"

namespace PDF_Base {

// A font in which each character has a code of one byte. It has the characters of windows-1252, or those of a
// symbol font. The parameters of writeFont() are the first and the last code that the text used, which codes
// it used, and whether the widths of all other codes are to be 0.
class SimpleFont : public BaseFont {
public:
    bool charExists(char16_t unit) const override;
    bool hasCharacter(char32_t character) const override;
    PDFString convertToBytes(const icu::UnicodeString& text) override;
    float getWidth(const icu::UnicodeString& text) const override;
    void writeFont(const std::vector<Variant>& parameters) override;

protected:
    using BaseFont::BaseFont;

private:
    std::string bytesOf(const icu::UnicodeString& text) const;
};

// A font that isn't embedded. It has TrueType outlines, or CFF outlines without glyph names. The document
// only names the font, and a viewer uses the font of this name on its own computer.
class TrueTypeFont : public SimpleFont {
public:
    // Throws a std::invalid_argument when `embed` is true: a TrueType font can only be embedded as a CJKFont.
    TrueTypeFont(PDFDocument* document, std::unique_ptr<qmf::CFS_FontInfo> info, bool embed);
    int getFontType() const override { return TRUETYPE_FONT; }
};

// A standard font, or one with CFF outlines and glyph names.
class Type1Font : public SimpleFont {
public:
    Type1Font(PDFDocument* document, std::unique_ptr<qmf::CFS_FontInfo> info, bool embed)
        : SimpleFont(document, std::move(info), embed) {}
    int getFontType() const override { return TYPE1_FONT; }
};

}  // namespace PDF_Base
