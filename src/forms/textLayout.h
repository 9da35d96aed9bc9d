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
    bool isCut = false;   // doesn't fit

    float height() const;
    // The distance from the top of the block to the first base line, in units of the font size like the
    // numbers below.
    float ascent() const { return isTall ? 0.9F : 0.76F; }

    static constexpr float lineDistance = 1.18F;
    static constexpr float descent = 0.22F;
};

struct FontSizes {
    float smallest, largest;
    // If true, words stay whole, even when this makes the text much smaller. Only words that may be divided
    // at any letter, as in Japanese, are then divided instead. If false, all long words are divided instead.
    bool keepsWords;
};

// Wraps the paragraphs in the largest size at which they fit. When they never fit, the block has the smallest
// size and lacks the lines at the end.
TextBlock fitText(const std::vector<icu::UnicodeString>& paragraphs, TextFonts& fonts, float width,
                  float height, FontSizes sizes);

// The text in one line, whatever its width.
TextBlock inOneLine(const icu::UnicodeString& text, TextFonts& fonts, float size);

}  // namespace PDF_Acroform
