#pragma once

#include "pdfbase/export.h"

namespace PDF_Base {

class PDFDocument;

// Removes links whose pages are gone. A save does so when PDFDocument::setCheckAnnotation() asked for it.
class PDFCORE_EXPORT PDFCheck {
public:
    static void initPagesAnnotation(PDFDocument& document);
    // Checks the document's own pages; call initPagesAnnotation() first. Always returns 0.
    static int removeInvalidAnnotation_Link(PDFDocument& document);
};

}  // namespace PDF_Base
