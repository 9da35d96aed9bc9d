#pragma once

// For the library's own sources; not installed.

#include "pdfbase/object/dictionary.h"

namespace PDF_Base {

class PDFDocument;

// Whether an annotation of the document is what a page shows of a signature.
bool showsSignature(PDFDictionary& annotation, PDFDocument& document);

// What stays of such an annotation on a page of another file, where the signature ends: its picture, as a
// stamp. As a field that waits for a signature some readers would draw their own sign over it. Null when
// there is nothing to see.
PDFSmartPtr<PDFDictionary> pictureOfSignature(PDFDictionary& annotation, PDFDocument& document);

}  // namespace PDF_Base
