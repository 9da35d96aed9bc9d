#pragma once

// For the project's own sources.

#include "pdfbase/export.h"
#include "pdfcommon/pdfVersion.h"

namespace PDF_Base {

class PDFDocument;

// Versions after 1.7 count as 1.7. A new document has none.
PDFCORE_EXPORT PdfCommon::PdfVersion sourceVersion(PDFDocument& document);
// What PDFDocument::setVersion() asked for, else that of the source.
PDFCORE_EXPORT PdfCommon::PdfVersion outputVersion(PDFDocument& document);

}  // namespace PDF_Base
