#pragma once

// For the project's own sources; not installed.

#include "pdfbase/object/entries.h"

// Code that is going to change an array or dictionary in an entry calls these functions first. If the entry
// is a reference, other places may use the same object, and must not change. So the entry gets a copy of the
// object.
namespace PDF_Base {

// Returns null when there is no such array. The elements of an array aren't copied, because callers may hold
// them.
PDFObjectArray* unsharedArray(PDFDictionary* dictionary, const PDFName& key, PDFDocument* document);
// Makes a new dictionary when there is none.
PDFCORE_EXPORT PDFDictionary& unsharedDictionary(PDFDictionary& dictionary, const PDFName& key,
                                                 PDFDocument* document);

}  // namespace PDF_Base
