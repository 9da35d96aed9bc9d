#pragma once

// For the project's own sources; not installed.

#include "pdfbase/object/entries.h"

// Entries of a dictionary that are about to change. An array or dictionary that is an object of its own may
// be used in other places, too, which must not change. So the dictionary gets its own copy of such an
// object.
namespace PDF_Base {

// Null when there is no such array. A copied array holds the same element objects, because callers may hold
// them, too.
PDFObjectArray* unsharedArray(PDFDictionary* dictionary, const PDFName& key, PDFDocument* document);
// Makes a new dictionary when there is none.
PDFCORE_EXPORT PDFDictionary& unsharedDictionary(PDFDictionary& dictionary, const PDFName& key,
                                                 PDFDocument* document);

}  // namespace PDF_Base
