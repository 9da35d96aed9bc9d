#pragma once

// For the project's own sources; not installed.

#include "pdfbase/object/entries.h"

// Entries of a dictionary that are about to change. An array or dictionary that is an object of its own may
// be named from elsewhere, too, and would change there as well: the dictionary then gets a copy of its own.
namespace PDF_Base {

// Null when there is no such array. The elements stay the same ones, for somebody may hold them.
PDFObjectArray* unsharedArray(PDFDictionary* dictionary, const PDFName& key, PDFDocument* document);
// A new one when there is none.
PDFCORE_EXPORT PDFDictionary& unsharedDictionary(PDFDictionary& dictionary, const PDFName& key,
                                                 PDFDocument* document);

}  // namespace PDF_Base
