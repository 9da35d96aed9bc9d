#pragma once

// For the library's own sources.

#include <unicode/unistr.h>

#include <string>
#include <vector>

#include "forms/formField.h"
#include "pdfbase/annotations/widgetRecords.h"
#include "pdfbase/object/stream.h"

namespace PDF_Base {
class Mark;
class PDFDocument;
}  // namespace PDF_Base

namespace PDF_Acroform {

// What a visible signature shows, from the back to the front. Texts are such as shownText() gives.
struct WidgetAppearance {
    float width = 0, height = 0;  // of the widget on its page
    int rotation = 0;             // counter-clockwise; anything but quarter turns counts as none

    PDF_Base::PL_ColorTD background;  // COLOR_NONE or RGB, like the others
    PDF_Base::PL_ColorTD borderColor;
    PDF_Base::PL_BorderTD border;

    bool hasPen = false;
    PDF_Base::Mark* graphic = nullptr;      // in the left half; alone it has all the place
    icu::UnicodeString name;                // large in place of the graphic
    std::vector<icu::UnicodeString> lines;  // in the right half, or alone as well
    std::u16string fontFamily;              // empty: the usual one
    int fontWeight = 400;
    float fontSize = 0;  // 0: as fits
    PDF_Base::PL_ColorTD textColor;
};

// Makes the form XObject for the widget. Fonts and graphic become objects of the document. Tells what is
// wrong with the texts.
AppearanceFlaws drawAppearance(const WidgetAppearance& appearance, PDF_Base::PDFStream& form,
                               PDF_Base::PDFDocument& document);

}  // namespace PDF_Acroform
