#pragma once

#include "pdfbase/object/array.h"

namespace PDF_Base {

class PDFDocument;

// What the document keeps under this name: a string belongs to its name trees, a name to the catalog's
// /Dests. Null for an unknown one and for other objects.
PDFObject* findNamedDestination(PDFDocument* document, PDFObject* name);

// The value itself, or /D or /Dest of a dictionary, whichever is an array.
PDFObjectArray* destinationArray(PDFDocument* document, PDFObject* value);

}  // namespace PDF_Base
