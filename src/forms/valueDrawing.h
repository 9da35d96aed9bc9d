#pragma once

// For the library's own sources.

#include "forms/shownValue.h"
#include "forms/widgetAppearance.h"

namespace PDF_Acroform {

// Writes the value into the place inside the widget's border. Text that is too long for this place becomes
// smaller. Of very long paragraphs, the last lines may be missing.
void drawValue(PDF_Base::PDFContentByte& canvas, const Box& inner, const ShownValue& value, TextFonts& fonts);

}  // namespace PDF_Acroform
