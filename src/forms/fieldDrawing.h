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

// When asksForDrawing() is true, draws the fields of the form, and removes /NeedAppearances. Text fields and
// combo boxes that already show their values aren't drawn again. Buttons and barcodes are drawn only when
// they have no appearance yet. If one of the values can't be written, for example because no installed font
// has its letters, no field is drawn, and /NeedAppearances stays.
PDFFORMS_EXPORT void drawFields(PDF_Base::PDFDocument& document);

}  // namespace PDF_Acroform
