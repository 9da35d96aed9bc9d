#pragma once

// For the project's own sources; not installed.

#include "pdfbase/export.h"

namespace PDF_Base {

class PDFDocument;

// Whether all readers know the same commands in what the document's pages show: their contents, forms,
// patterns, and the looks of annotations. See ContentReading.
PDFCORE_EXPORT bool haveSameCommands(PDFDocument& document);

}  // namespace PDF_Base
