#pragma once

#include "pdfbase/object/array.h"

namespace PDF_Base {

class PDFDocument;

// The destination with this name. A PDF string is looked up in the document's name trees, a PDF name in the
// catalog's /Dests. Returns null for an unknown name, and for other objects.
PDFObject* findNamedDestination(PDFDocument* document, PDFObject* name);

// Returns the array of a destination: `value` itself, or the entry /D or /Dest when `value` is a dictionary.
// Returns null when there is no array, and when `value` is a reference.
PDFObjectArray* destinationArray(PDFDocument* document, PDFObject* value);

// Scales the place on the page to which the destination leads.
void scaleDestination(PDFObjectArray& destination, float horizontal, float vertical);

}  // namespace PDF_Base
