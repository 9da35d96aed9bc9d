#include "pdfbase/document/document.h"

namespace PDF_Base {

// Nothing can be loaded until the file reader exists.
PDFObject* PDFDocument::parseIndirectObj(PDFIndirect*, bool) {
    return nullptr;
}

}  // namespace PDF_Base
