#pragma once

// Only for this library's sources.

#include <string>
#include <vector>

#include "pdfbase/annotations/widgetRecords.h"
#include "pdfbase/object/stream.h"

namespace PDF_Base {
class PDFDocument;
}

namespace PDF_Acroform {

// What a visible signature shows, from the back to the front. Texts are in the encoding of the standard
// fonts.
struct WidgetAppearance {
    float width = 0, height = 0;  // of the widget on its page
    int rotation = 0;             // counter-clockwise; anything but quarter turns counts as none

    PDF_Base::PL_ColorTD background;  // COLOR_NONE or RGB, like the others
    PDF_Base::PL_ColorTD borderColor;
    PDF_Base::PL_BorderTD border;

    bool hasPen = false;
    std::string name;                // large in the left half; alone it has all the place
    std::vector<std::string> lines;  // in the right half; the same
    float fontSize = 0;              // 0: as fits
    PDF_Base::PL_ColorTD textColor;
};

// Makes the form XObject for the widget. A font for the text becomes an object of the document.
void drawAppearance(const WidgetAppearance& appearance, PDF_Base::PDFStream& form,
                    PDF_Base::PDFDocument& document);

}  // namespace PDF_Acroform
