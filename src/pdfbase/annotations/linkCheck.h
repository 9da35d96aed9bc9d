#pragma once

#include "pdfbase/export.h"

namespace PDF_Base {

class PDFDocument;

// Removes links whose pages are gone. A save does this after PDFDocument::setCheckAnnotation(true).
class PDFCORE_EXPORT PDFCheck {
public:
    static void initPagesAnnotation(PDFDocument& document);
    // Checks the document's own pages; call initPagesAnnotation() first. Always returns 0.
    static int removeInvalidAnnotation_Link(PDFDocument& document);
};

}  // namespace PDF_Base
