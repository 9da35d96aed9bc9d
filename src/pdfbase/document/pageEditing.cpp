// What is taken over from other documents.

#include "pdfbase/document/documentState.h"

namespace PDF_Base {

// None of this is built yet.
bool PDFDocImpl::addPage(PDFPage*) {
    return false;
}
bool PDFDocImpl::putObject(PDFObject*, const char*, PDFDocument*, PDFObject*) {
    return false;
}

}  // namespace PDF_Base
