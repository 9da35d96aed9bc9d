#pragma once

// For the project's own sources; not installed.

#include "forms/export.h"

namespace PDF_Base {
class PDFDocument;
}  // namespace PDF_Base

namespace PDF_Acroform {

// Some forms ask viewers to draw all their fields anew (/NeedAppearances). Viewers then also draw signatures
// anew, which shows none of them.
PDFFORMS_EXPORT bool asksForDrawing(PDF_Base::PDFDocument& document);

// Draws the text and choice fields of such a form from their values, and takes its request away. Buttons keep
// the looks that they have. So does all of a document with a value for which no font is installed.
PDFFORMS_EXPORT void drawFields(PDF_Base::PDFDocument& document);

}  // namespace PDF_Acroform
