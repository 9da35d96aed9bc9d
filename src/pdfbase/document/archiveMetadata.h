#pragma once

// For the project's own sources.

#include "pdfbase/export.h"

namespace PDF_Base {

class PDFDocument;

// The part of PDF/A that a document says it follows, such as 1 for PDF/A-1b; 0 for a document that isn't made
// for archives. Archives refuse some things that every viewer accepts.
PDFCORE_EXPORT int archivePart(PDFDocument& document);

}  // namespace PDF_Base
