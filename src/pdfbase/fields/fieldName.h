#pragma once

// For the library's own sources; not installed.

#include "pdfbase/object/text.h"

namespace PDF_Base {

class PDFDictionary;
class PDFDocument;

// The name of a field below `above`, which may be null: "Order" and "Customer" make "Order.Customer". A field
// without a /T of its own has the name of the field above.
PDFSmartPtr<PDFString> nameBelow(const PDFSmartPtr<PDFString>& above, const PDFString* own);

// The field's own part of its name; null when it has none.
PDFString* ownName(PDFDocument* document, const PDFDictionary& field);

}  // namespace PDF_Base
