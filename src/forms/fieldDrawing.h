#pragma once

// For the project's own sources; not installed.

#include "forms/export.h"

namespace PDF_Base {
class PDFDocument;
}  // namespace PDF_Base

namespace PDF_Acroform {

// Whether the form asks viewers to draw all its fields anew (/NeedAppearances). Viewers then also draw
// signatures anew, and show nothing of them.
PDFFORMS_EXPORT bool asksForDrawing(PDF_Base::PDFDocument& document);

// When asksForDrawing() is true, draws the text and choice fields from their values and removes
// /NeedAppearances. Buttons are drawn only when they have no look yet. If one of the values can't be written,
// for example because no installed font has its letters, no field is drawn.
PDFFORMS_EXPORT void drawFields(PDF_Base::PDFDocument& document);

}  // namespace PDF_Acroform
