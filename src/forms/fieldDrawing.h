#pragma once

// For the project's own sources; not installed.

#include <string>
#include <vector>

#include "forms/export.h"

namespace PDF_Base {
class PDFDocument;
}  // namespace PDF_Base

namespace PDF_Acroform {

// Whether the form asks viewers to draw all its fields anew (/NeedAppearances). Some viewers then also draw
// signatures anew, and show nothing of them.
PDFFORMS_EXPORT bool asksForDrawing(PDF_Base::PDFDocument& document);

// Whether viewers that know XFA forms draw the pages from the form's XML. Some of them do so only as long as
// the document has no fields but invisible signatures. With any other field, the answer is no.
PDFFORMS_EXPORT bool isDrawnFromXml(PDF_Base::PDFDocument& document);

// Whether the document has a form with fields that aren't for signatures.
PDFFORMS_EXPORT bool hasValues(PDF_Base::PDFDocument& document);

// What becomes of a form when it isn't certain how viewers show one of its values: another amount or mark
// could be read there than its user meant.
enum class UncertainForm {
    STAYS,  // nothing is drawn, and /NeedAppearances stays
    DRAWN   // the uncertain values are drawn as they are stored
};

struct DrawnForm {
    bool hasStoredValues = false;  // whether uncertain values were drawn
    // The names of the fields that couldn't be drawn, mostly because no font has all their letters. Those
    // have lost their old look, so that most viewers draw them themselves.
    std::vector<std::u16string> undrawnFields;
};

// When asksForDrawing() is true, draws the fields of the form, and removes /NeedAppearances. Fields whose
// look already shows their value in every viewer stay as they are.
PDFFORMS_EXPORT DrawnForm drawFields(PDF_Base::PDFDocument& document, UncertainForm uncertain);

}  // namespace PDF_Acroform
