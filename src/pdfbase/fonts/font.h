#pragma once

#include <unicode/unistr.h>

#include "pdfbase/export.h"

namespace PDF_Base {

class PDFDocument;

// A font that text is put into a document with.
class PDFCORE_EXPORT Font {
public:
    Font(PDFDocument* document, const char16_t* family, int weight, bool italic, bool vertical, bool embed);

    // Whether it may be used. No font can be set up yet.
    bool good() const { return false; }
    // Makes the font's objects in its document; saving calls it.
    void prepareFont() {}

    icu::UnicodeString getFontFamily() const { return family_; }
    int getWeight() const { return weight_; }
    bool isItalic() const { return italic_; }
    bool isVertical() const { return vertical_; }
    bool isEmbed() const { return embed_; }

private:
    icu::UnicodeString family_;
    int weight_;
    bool italic_;
    bool vertical_;
    bool embed_;
};

}  // namespace PDF_Base
