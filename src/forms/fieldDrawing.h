#pragma once

// For the project's own sources; not installed.

#include "forms/export.h"

namespace PDF_Base {
class PDFDocument;
}  // namespace PDF_Base

namespace PDF_Acroform {

// Whether the form asks viewers to draw all its fields anew (/NeedAppearances). Some viewers then also draw
// signatures anew, and show nothing of them.
PDFFORMS_EXPORT bool asksForDrawing(PDF_Base::PDFDocument& document);

// When asksForDrawing() is true, draws the text and choice fields that don't show their values yet, and
// removes /NeedAppearances. Buttons are drawn only when they have no appearance yet. If one of the values
// can't be written, for example because no installed font has its letters, no field is drawn, and
// /NeedAppearances stays.
PDFFORMS_EXPORT void drawFields(PDF_Base::PDFDocument& document);

}  // namespace PDF_Acroform
