#pragma once

// Only for this library's sources.

#include <string>
#include <string_view>
#include <vector>

namespace PDF_Acroform {

// Text in the encoding of the standard fonts. What it hasn't becomes one "?" for each character, line ends
// and other control characters blanks.
std::string winAnsiText(std::u16string_view text);

// Lines in Helvetica that fill a given place.
struct TextBlock {
    std::vector<std::string> lines;
    float size = 0;

    float height() const;

    static constexpr float lineDistance = 1.18F;  // all three in units of the font size
    static constexpr float ascent = 0.76F;        // from the top of the block to the first base line
    static constexpr float descent = 0.22F;
};

struct FontSizes {
    float smallest, largest;
    bool keepsWords;  // false: a long word may be broken rather than make all the text much smaller
};

// Wraps the paragraphs in the largest size at which they fit; in the smallest one when they never do, and
// then the block is higher than the place.
TextBlock fitText(const std::vector<std::string>& paragraphs, float width, float height, FontSizes sizes);

}  // namespace PDF_Acroform
