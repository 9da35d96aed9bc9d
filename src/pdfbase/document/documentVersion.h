#pragma once

// For the project's own sources.

#include "pdfbase/export.h"
#include "pdfcommon/pdfVersion.h"

namespace PDF_Base {

class PDFDocument;

// The version of the source. Later versions than 1.7 count as 1.7; a new document has UNKNOWN.
PDFCORE_EXPORT PdfCommon::PdfVersion sourceVersion(PDFDocument& document);
// The version that PDFDocument::setVersion() asked for, or else that of the source.
PDFCORE_EXPORT PdfCommon::PdfVersion outputVersion(PDFDocument& document);

}  // namespace PDF_Base
