#pragma once

// For the library's own sources.

#include "pdfbase/document/referenceReading.h"

namespace PDF_Base {

class PDFDocImpl;

// Both need the page list.

// Whether all readers show the same pages of a source. Where it is odd, some show nothing at all.
ReferenceReading readingOfPages(PDFDocImpl& document);

// Gives a source whose pages are odd a new page tree, in which all readers find them.
void mendPages(PDFDocImpl& document);

}  // namespace PDF_Base
