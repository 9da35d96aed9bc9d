#pragma once

// For the library's own sources.

#include <unicode/unistr.h>

#include <vector>

#include "contents/shownText.h"
#include "contents/textFonts.h"

namespace PDF_Acroform {

using PDF_Base::shownText;
using PDF_Base::TextFonts;

// Lines that fill a given place, in the order in which the letters stand from left to right.
struct TextBlock {
    std::vector<icu::UnicodeString> lines;
    float size = 0;
    bool isTall = false;  // the text has more than the letters of English
    bool isCut = false;   // the text doesn't fit, and its last lines are missing

    float height() const;
    // The distance from the top of the block to the first base line, in units of the font size like the
    // numbers below.
    float ascent() const { return isTall ? 0.9F : 0.76F; }

    static constexpr float lineDistance = 1.18F;
    static constexpr float descent = 0.22F;
};

struct FontSizes {
    float smallest, largest;
    // If true, a word is broken only when the text fits in no other way. A word that may be divided, as after
    // a hyphen or in Japanese, is divided when the text would otherwise become much smaller. If false, any
    // long word is broken when the text would otherwise become much smaller.
    bool keepsWords;
};

// Wraps the paragraphs in the largest size at which they fit. If they don't even fit in the smallest size,
// the block has this size and lacks the last lines.
TextBlock fitText(const std::vector<icu::UnicodeString>& paragraphs, TextFonts& fonts, float width,
                  float height, FontSizes sizes);

// The text in one line, whatever its width.
TextBlock inOneLine(const icu::UnicodeString& text, TextFonts& fonts, float size);

}  // namespace PDF_Acroform
