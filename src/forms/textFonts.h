#pragma once

// Only for this library's sources.

#include <unicode/unistr.h>

#include <map>
#include <string>
#include <vector>

#include "pdfbase/fonts/font.h"

namespace PDF_Acroform {

// Finds a font for each character: the first one that has it of the family asked for, the user's usual one,
// any installed font, and Helvetica. Only what none of them has is shown as "?". Fonts are opened when
// needed, and only those that text is shown with get into a document.
class TextFonts {
public:
    // Weights are regular or bold: light faces are hard to read in a small field, and lack many letters.
    TextFonts(const std::u16string& family, int weight);

    // How far the character moves the text, in thousandths of the size.
    int widthOf(char32_t character) { return shown(character).width; }

    // Whether a "?" stands for something else.
    bool lacksCharacters() const { return lacksCharacters_; }

    // A piece of text in one font, as it is to be shown.
    struct Run {
        PDF_Base::Font* font;  // the document's
        icu::UnicodeString text;
    };
    std::vector<Run> runs(const icu::UnicodeString& text, PDF_Base::PDFDocument& document);

private:
    struct Face {
        std::u16string family;
        int weight;
        PDF_Base::Font font;  // only measures
    };
    struct Shown {
        std::size_t face;
        char32_t character;
        int width;
    };
    const Shown& shown(char32_t character);
    Shown find(char32_t character);
    bool findIn(std::size_t face, char32_t character, Shown& found) const;
    void open(const std::u16string& family, int weight);

    int weight_;
    bool lacksCharacters_ = false;
    std::vector<Face> faces_;
    std::size_t helvetica_ = 0;  // its number once it is open
    std::map<char32_t, Shown> shown_;
};

}  // namespace PDF_Acroform
