#pragma once

#include "pdfbase/object/array.h"

namespace PDF_Base {

class PDFDocument;

// The destination with this name. A PDF string is looked up in the document's name trees, a PDF name in the
// catalog's /Dests. Returns null for an unknown name, and for other objects.
PDFObject* findNamedDestination(PDFDocument* document, PDFObject* name);

// The array of a destination: the value itself, or /D or /Dest of a dictionary; null when there is no array.
PDFObjectArray* destinationArray(PDFDocument* document, PDFObject* value);

}  // namespace PDF_Base
