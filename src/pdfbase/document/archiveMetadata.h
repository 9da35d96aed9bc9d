#pragma once

// For the project's own sources.

#include "pdfbase/export.h"

namespace PDF_Base {

class PDFDocument;

// Returns the part of PDF/A that a document says it follows, such as 1 for PDF/A-1b. Returns 0 when the
// metadata name no part or can't be read, and for encrypted documents. Callers need the part to avoid what
// it forbids, such as transparency in PDF/A-1.
PDFCORE_EXPORT int archivePart(PDFDocument& document);

}  // namespace PDF_Base
