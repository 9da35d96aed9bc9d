#pragma once

// For the project's own sources; not installed.

#include <unicode/unistr.h>

#include <cstdint>
#include <vector>

#include "pdfbase/export.h"

namespace PDF_Base {

class BaseFont;

// A part of a text that is shown in one way. Fonts arrange the letters of some scripts: they join them, or
// put them above, below or in front of each other, as in Hindi, Thai, and Arabic with vowel signs. Such a
// piece ends with the letters of its script. All other text, also in these scripts, is shown one character
// after the other.
struct TextPiece {
    int end = 0;
    bool isArranged = false;
    bool isFromTheRight = false;  // an arranged piece whose letters people read from right to left
};

// Returns the piece that begins at this index. `text` may have the order in which people read it, or that in
// which its characters stand on the page.
PDFCORE_EXPORT TextPiece pieceAt(const icu::UnicodeString& text, int begin);

// Returns the piece from a text in the order of the page, in the order in which people read it.
PDFCORE_EXPORT icu::UnicodeString readable(const icu::UnicodeString& text, int begin, const TextPiece& piece);

// A piece of text as the font arranges it. Lengths are in thousandths of the font size.
struct ArrangedText {
    struct Glyph {
        std::uint16_t code = 0;
        int width = 0;  // how far viewers move on behind the glyph
        int x = 0;      // the place of the glyph, from the beginning of the piece
        int y = 0;
        int letter = 0;  // the number of the letter to which the glyph belongs, from left to right
    };
    std::vector<Glyph> glyphs;  // from left to right
    // Where people write from the right, the codes in `glyphs` tell the whole text, and the vowel signs are
    // here.
    std::vector<Glyph> signs;
    int width = 0;
    int letters = 0;
};

// Both functions take an arranged piece, in the order in which people read it.

// The result has no glyphs when the font can't arrange text. The font then shows the piece like any other
// text. The font notes the glyphs, and the document gets them with it.
PDFCORE_EXPORT ArrangedText arrange(BaseFont& font, const icu::UnicodeString& piece);
// Returns the widths of the letters. A letter has its width at its first unit of UTF-16, and 0 at its other
// units and at the marks that belong to it.
PDFCORE_EXPORT std::vector<int> letterWidths(const BaseFont& font, const icu::UnicodeString& piece);

// How far the ink of a text reaches above and below the line on which its letters stand, in thousandths of
// the font size.
struct Reach {
    int above = 0, below = 0;
};
// Returns nothing when the font can't arrange text.
PDFCORE_EXPORT Reach reachOf(const BaseFont& font, const icu::UnicodeString& piece);

// The joiners are invisible. They decide whether and how the letters beside them are joined.
constexpr bool isJoiner(UChar32 character) {
    return character == 0x200C || character == 0x200D;
}

}  // namespace PDF_Base
