#pragma once

// For the library's own sources.

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace PDF_Base {
class PDFDictionary;
class PDFDocument;
}  // namespace PDF_Base

namespace PDF_Acroform {

// What a font makes of the codes in a look.
class LookFont {
public:
    // `font` is null when the look names a font that it doesn't have. `left` is how many bytes may still be
    // read.
    LookFont(PDF_Base::PDFDictionary* font, PDF_Base::PDFDocument& document, std::int64_t& left);

    // U+FFFD stands for codes that may show something else.
    std::u16string textOf(std::string_view codes) const;
    // How wide the text is in the size 1.
    float widthOf(std::string_view codes) const;

    bool isDingbats() const { return isDingbats_; }
    // Whether every viewer shows the characters of the font.
    bool isShownEverywhere() const { return isShownEverywhere_; }
    // Whether it is an embedded font of thousands of characters.
    bool isLarge() const { return isLarge_; }

private:
    // Codes of two bytes whose characters follow each other, too.
    struct Range {
        std::uint32_t first, last;
        char16_t character;  // that of the first code
    };

    void readCharacters(PDF_Base::PDFDictionary* font, PDF_Base::PDFDocument& document);
    void readRanges(std::string_view toUnicode);

    bool isDingbats_ = false, isShownEverywhere_ = false, isLarge_ = false;
    std::u16string characters_;  // those of the codes of one byte; empty when codes have two
    std::vector<Range> ranges_;  // in the order of their first codes
    std::array<float, 256> widths_ = {};
};

}  // namespace PDF_Acroform
