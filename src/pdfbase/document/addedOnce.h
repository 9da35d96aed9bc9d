#pragma once

// For the project's own sources.

#include "pdfbase/object/reference.h"

namespace PDF_Base {

// Adds an object that won't change any more, such as a picture. When an equal object was added this way
// before, and the document still has it, returns the reference to that one instead.
PDFCORE_EXPORT PDFSmartPtr<PDFIndirect> addOnce(PDFDocument& document, PDFObject* object);

}  // namespace PDF_Base
