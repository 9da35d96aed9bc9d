#pragma once

// For the library's own sources.

#include <unicode/unistr.h>

#include <functional>
#include <string>
#include <vector>

#include "forms/formField.h"
#include "forms/textLayout.h"
#include "pdfbase/annotations/widgetRecords.h"
#include "pdfbase/object/stream.h"

namespace PDF_Base {
class Mark;
class PDFContentByte;
class PDFDocument;
}  // namespace PDF_Base

namespace PDF_Acroform {

struct Box {
    float left, bottom, right, top;

    float width() const { return right - left; }
    float height() const { return top - bottom; }
    Box inset(float by) const { return {left + by, bottom + by, right - by, top - by}; }
};

// The background and border of a widget, behind and around its contents.
struct WidgetFrame {
    float width = 0, height = 0;  // the size of the widget on its page
    int rotation = 0;             // counter-clockwise; an angle that is no multiple of 90 degrees counts as 0

    PDF_Base::PL_ColorTD background;  // COLOR_NONE or RGB, like all colours here
    PDF_Base::PL_ColorTD borderColor;
    PDF_Base::PL_BorderTD border;
};

WidgetFrame frameOf(const CBaseField& field);

// Makes the form XObject for the widget. `draw` gets the place inside the border. `draw` isn't called for a
// widget without width or height.
void drawWidget(const WidgetFrame& frame, PDF_Base::PDFStream& form, PDF_Base::PDFDocument& document,
                const std::function<void(PDF_Base::PDFContentByte& canvas, const Box& inner)>& draw);

enum class Alignment { LEFT, CENTRED, RIGHT };
// Writes the lines below each other. The first line begins at the height `top`. Parts of the text outside the
// box aren't shown.
void drawText(PDF_Base::PDFContentByte& canvas, const PDF_Base::PL_ColorTD& color, TextFonts& fonts,
              const Box& box, const TextBlock& text, float top, Alignment alignment);

// The contents of a visible signature, in the order in which they are drawn. All texts must be results of
// shownText(), which leaves out invisible characters.
struct WidgetAppearance : WidgetFrame {
    bool hasPen = false;
    // The left half shows the graphic, or the name when there is no graphic. The right half shows the lines.
    // When one half would be empty, the other gets the whole place.
    PDF_Base::Mark* graphic = nullptr;
    icu::UnicodeString name;
    std::vector<icu::UnicodeString> lines;
    std::u16string fontFamily;  // empty: the usual font
    int fontWeight = 400;
    // 0 means as large as fits, but at most 36 points for the name and 12 points for the lines.
    float fontSize = 0;
    PDF_Base::PL_ColorTD textColor;
};

// Makes the form XObject for a signature. Fonts and graphic become objects of the document. Returns what is
// wrong with the drawn texts, for example that a text was cut off.
AppearanceFlaws drawAppearance(const WidgetAppearance& appearance, PDF_Base::PDFStream& form,
                               PDF_Base::PDFDocument& document);

}  // namespace PDF_Acroform
