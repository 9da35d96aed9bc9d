#pragma once

#include <unicode/unistr.h>

#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "pdfbase/fonts/color.h"
#include "pdfbase/fonts/fontDetails.h"

namespace PDF_Base {

class PDFDocument;

// A font to write text with. It has the wanted family, weight and slant, or the most similar ones that are
// installed. It also has a size and a colour. PDFDocument::createFont() makes a font for texts in that
// document. Every save writes this font; if it is embedded, the file gets the characters that the texts use.
// A font without a document only measures texts. Copies share the font that was found, but each has its own
// size, style and colour.
class PDFCORE_EXPORT Font {
public:
    // The families Helvetica, Times, Courier, Symbol and ZapfDingbats are always there. Weights are 400 for
    // regular and 700 for bold.
    Font(PDFDocument* document, const char16_t* family, int weight, bool italic, bool vertical, bool embed);

    // Whether a font was found. If not, getFontDetail() gives null and parseText() gives nothing.
    bool good() const { return details_ != nullptr; }

    // The next functions tell what was asked for, whatever font was found.
    icu::UnicodeString getFontFamily() const { return family_; }
    int getWeight() const { return weight_; }
    bool isItalic() const { return italic_; }
    bool isVertical() const { return vertical_; }
    bool isEmbed() const { return embed_; }

    void setSize(float size) { size_ = size; }
    float getSize() const { return size_; }
    void setStyle(int style) { style_ = style; }  // a number for callers; the font ignores it
    float getStyle() const { return static_cast<float>(style_); }
    void setColor(Color color) { color_ = color; }
    Color getColor() const { return color_; }

    FontDetails* getFontDetail() const { return details_.get(); }
    // Returns the whole text as one piece, with the font that shows it.
    std::vector<std::pair<FontDetails*, icu::UnicodeString>> parseText(const icu::UnicodeString& text) const;
    // Makes the font's objects in its document; saving calls it.
    void prepareFont();

private:
    icu::UnicodeString family_;
    int weight_;
    bool italic_;
    bool vertical_;
    bool embed_;
    float size_ = 10;
    int style_ = 0;
    Color color_;
    std::shared_ptr<FontDetails> details_;
};

// The family of an installed font that has the character and may be embedded; nothing when there is none.
PDFCORE_EXPORT std::optional<std::u16string> familyWith(char32_t character);

}  // namespace PDF_Base
