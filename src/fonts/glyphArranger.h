#pragma once

// For the project's own sources; not installed.

#include <unicode/unistr.h>

#include <cstdint>
#include <memory>
#include <vector>

#include "fonts/export.h"

namespace qmf {

class CFS_FontInfo;
class InstalledFace;

// A glyph of a text that the font arranges. Lengths are in thousandths of the font size.
struct PlacedGlyph {
    std::uint16_t glyph = 0;
    int character = 0;  // the index of the first of the characters that the glyph shows, perhaps with others
    int x = 0;          // the place of the glyph, from the beginning of the text
    int y = 0;
    int end = 0;              // where the next glyph has its place, unless the font moves it
    int top = 0, bottom = 0;  // of its ink, above the line on which the letters stand
};

// Finds the glyphs for text that a font doesn't show one character after the other. HarfBuzz reads the tables
// of the font for it. Only one thread at a time may use an object.
class QMFONT_EXPORT GlyphArranger {
public:
    // `font` is open and no standard font, and lives longer than this object. Throws a std::runtime_error
    // when its file can't be read.
    explicit GlyphArranger(const CFS_FontInfo& font);
    ~GlyphArranger();

    // Returns the glyphs for letters of one script, from left to right. The font may join letters, replace
    // them and put them in front of, above or below each other. The characters have the order in which people
    // read them.
    std::vector<PlacedGlyph> arrange(const icu::UnicodeString& letters) const;
    // The glyph that shows a character in vertical lines, such as an upright "ー". Returns 0 when the font
    // lacks the character.
    std::uint16_t verticalGlyph(char32_t character) const;

    // All glyphs have smaller indices than this number.
    int glyphCount() const;
    int widthOf(std::uint16_t glyph) const;

private:
    struct Handles;
    const InstalledFace& face_;
    std::unique_ptr<Handles> handles_;
};

}  // namespace qmf
