#pragma once

#include "pdfbase/export.h"

namespace PDF_Base {

class PDFDocument;

// Removes links to pages that are gone. A save does this after PDFDocument::setCheckAnnotation(true).
class PDFCORE_EXPORT PDFCheck {
public:
    static void initPagesAnnotation(PDFDocument& document);
    // Checks all pages except those that were added from other documents. Call initPagesAnnotation() first.
    // Always returns 0.
    static int removeInvalidAnnotation_Link(PDFDocument& document);
};

}  // namespace PDF_Base
