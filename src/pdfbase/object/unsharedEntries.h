#pragma once

// For the project's own sources; not installed.

#include "pdfbase/object/entries.h"

// Entries of a dictionary that are about to change. When an array or dictionary is an object of its own,
// other places may refer to it, too, and would change as well: the dictionary then gets a copy of its own.
namespace PDF_Base {

// Null when there is no such array. A copied array holds the same element objects, because callers may hold
// them, too.
PDFObjectArray* unsharedArray(PDFDictionary* dictionary, const PDFName& key, PDFDocument* document);
// Makes a new dictionary when there is none.
PDFCORE_EXPORT PDFDictionary& unsharedDictionary(PDFDictionary& dictionary, const PDFName& key,
                                                 PDFDocument* document);

}  // namespace PDF_Base
