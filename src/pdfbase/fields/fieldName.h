#pragma once

// For the library's own sources; not installed.

#include "pdfbase/object/text.h"

namespace PDF_Base {

class PDFDictionary;
class PDFDocument;

// Returns the full name of a field. `above` is the full name of the field above, and `own` is the field's own
// /T: "Order" and "Customer" make "Order.Customer". `above` and `own` may be null. A part that would make the
// name too long is left out.
PDFSmartPtr<PDFString> nameBelow(const PDFSmartPtr<PDFString>& above, const PDFString* own);

// The field's own part of its name; null when it has none.
PDFString* ownName(PDFDocument* document, const PDFDictionary& field);

}  // namespace PDF_Base
