// Changes of the page list, and what is taken over from other documents.

#include "pdfbase/document/documentState.h"

namespace PDF_Base {

// None of this is built yet.
bool PDFDocImpl::addPage(PDFPage*) {
    return false;
}
bool PDFDocImpl::deletePage(int) {
    return false;
}
bool PDFDocImpl::movePage(int, int) {
    return false;
}
bool PDFDocImpl::swapPage(int, int) {
    return false;
}
bool PDFDocImpl::insertBlankPage(int, float, float, int) {
    return false;
}
bool PDFDocImpl::putObject(PDFObject*, const char*, PDFDocument*, PDFObject*) {
    return false;
}

}  // namespace PDF_Base
