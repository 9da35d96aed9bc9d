#include "pdfbase/page/page.h"

namespace PDF_Base {

PDFPage::PDFPage(PDFDocument* document, PDFObject* pageObject, int sourcePage, int destinationPage)
    : owner_(document),
      pageObject_(pageObject),
      sourceFilePageNo_(sourcePage),
      destFilePageNo_(destinationPage) {}

// Boxes are not read yet.
bool PDFPage::getPageSize(float&, float&) {
    return false;
}

}  // namespace PDF_Base
