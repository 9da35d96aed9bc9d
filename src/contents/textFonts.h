#pragma once

// For the project's own sources; not installed.

#include <unicode/unistr.h>

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "contents/export.h"
#include "pdfbase/fonts/font.h"
#include "pdfbase/fonts/textPiece.h"

namespace PDF_Base {

class PDFContentByte;

// Makes a font that is embedded; null when no font is found. PDFDocument::createFont() alone may return a
// font that isn't embedded, because it returns the font of an earlier call again.
PDFCONTENT_EXPORT Font* embeddedFont(PDFDocument& document, const char16_t* family, int weight, bool italic);

// Finds a font for each character. The wanted family is tried first, then the user's usual font, then the
// installed fonts that may be embedded, and at last Helvetica. When no font has the character, its plain form
// is shown, such as "1" for a circled 1. Without a plain form, "?" is shown. A document gets only the fonts
// in which its text is shown.
class PDFCONTENT_EXPORT TextFonts {
public:
    // A weight below 600 becomes the regular weight, because light faces are hard to read in a small field
    // and lack many letters. In the fields of a form, a text with Hebrew or Arabic letters has one font, as
    // far as this font has its other characters.
    TextFonts(const std::u16string& family, int weight, bool italic = false, bool isForFields = false);

    // The widths of the characters, in thousandths of the font size; 0 for the second half of a character.
    // Lines with a part of the text may have other fonts, so the wider one counts.
    std::vector<int> widthsOf(const icu::UnicodeString& text);
    // The width of a text in points, as show() writes it.
    float widthOf(const icu::UnicodeString& text, float size, float charSpace, float wordSpace);
    // How far the text reaches above and below its line. Letters that every line has room for don't count.
    // The result is nothing for the fields of a form, where all lines have the same place.
    Reach reachOf(const icu::UnicodeString& text);

    // Returns the characters of the text that no installed font has, each once. show() writes "?" for them.
    icu::UnicodeString missingFrom(const icu::UnicodeString& text);

    // Writes the text; call it between beginText() and endText().
    void show(const icu::UnicodeString& text, float size, PDFContentByte& canvas);

private:
    // A piece of text in one font, as it is to be shown.
    struct Run {
        std::size_t face;
        icu::UnicodeString text;
    };
    struct Face {
        std::u16string family;
        int weight;
        Font font;  // used for measuring only
    };
    struct Shown {
        std::size_t face;
        char32_t character;
        int width;
        bool isMissing = false;
    };
    const Shown& shown(char32_t character);
    Shown find(char32_t character);
    bool findIn(std::size_t face, char32_t character, Shown& found) const;
    void open(const std::u16string& family, int weight);
    std::optional<std::size_t> faceFromTheRight(const icu::UnicodeString& text);
    std::optional<std::size_t> faceForAll(const icu::UnicodeString& piece, std::optional<std::size_t> common);
    std::vector<Run> runs(const icu::UnicodeString& text);

    int weight_;
    bool italic_, isForFields_;
    std::vector<Face> faces_;
    std::size_t helvetica_ = 0;  // the position of Helvetica in `faces_`, from 1; 0 until it is open
    std::map<char32_t, Shown> shown_;
};

}  // namespace PDF_Base
