#pragma once

#include "pdfbase/export.h"

namespace PDF_Base {

class PDFIndirect;
class PDFObject;

class PDFCORE_EXPORT PDFDocument {
public:
    // The object that the reference names, borrowed; null when it cannot be loaded.
    PDFObject* parseIndirectObj(PDFIndirect* reference, bool decrypt);
};

}  // namespace PDF_Base
