#pragma once

// For the project's own sources.

#include "pdfbase/export.h"
#include "pdfcommon/pdfVersion.h"

namespace PDF_Base {

class PDFDocument;

// The version of the source. When the header has a later version than 1.7, the result is 1.7. A later version
// than 1.7 in the catalog is ignored. For a new document, the version is UNKNOWN until the document gets its
// catalog, at the latest when it is saved.
PDFCORE_EXPORT PdfCommon::PdfVersion sourceVersion(PDFDocument& document);
// The version that PDFDocument::setVersion() asked for, or else that of the source.
PDFCORE_EXPORT PdfCommon::PdfVersion outputVersion(PDFDocument& document);

}  // namespace PDF_Base
