#pragma once

// For the library's own sources.

#include <unicode/unistr.h>

#include <vector>

#include "contents/shownText.h"
#include "contents/textFonts.h"

namespace PDF_Acroform {

using PDF_Base::shownText;
using PDF_Base::TextFonts;

// Lines of text for a given place. The characters of a line have the order in which they stand on the page,
// from left to right.
struct TextBlock {
    std::vector<icu::UnicodeString> lines;
    float size = 0;
    bool isTall = false;    // the text has characters beyond ASCII, which may be taller
    PDF_Base::Reach reach;  // of the first paragraph above its line, and of the last one below
    bool isCut = false;     // the text doesn't fit, and its last lines may be missing

    float height() const;
    // The distance from the top of the block to the first base line. The unit is the font size, also for the
    // numbers below.
    float ascent() const { return roomFor(reach.above, isTall ? 0.9F : 0.76F); }
    float descent() const { return roomFor(reach.below, 0.22F); }

    static constexpr float lineDistance = 1.18F;

private:
    static float roomFor(int thousandths, float usual) {
        const float needed = static_cast<float>(thousandths) / 1000;
        return needed <= usual ? usual : needed + 0.02F;
    }
};

struct FontSizes {
    float smallest, largest;
    // If true, words stay in one line when possible. A line ends behind a hyphen or between Japanese
    // characters only when the text would otherwise become much smaller. A line ends at another place in a
    // word only when the text fits in no other way. If false, any long word is broken when the text would
    // otherwise become much smaller.
    bool keepsWords;
};

// Wraps the paragraphs in the largest size at which they fit, or in a smaller size that keeps words whole. If
// the paragraphs don't even fit in the smallest size, the block has this size and may lack the last lines.
// A paragraph keeps the wide Japanese blanks (U+3000) that it begins with.
TextBlock fitText(const std::vector<icu::UnicodeString>& paragraphs, TextFonts& fonts, float width,
                  float height, FontSizes sizes);

// The text in one line, whatever its width. A text that has only blanks gives no line. Ignore `isCut` in the
// result: it can be true although nothing is missing.
TextBlock inOneLine(const icu::UnicodeString& text, TextFonts& fonts, float size);

}  // namespace PDF_Acroform
