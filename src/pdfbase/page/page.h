#pragma once

#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/reference.h"

namespace PDF_Base {

// One page of a document: it finds the page's dictionary when needed and answers what the library asks of a
// page. Its own entries stay empty.
class PDFCORE_EXPORT PDFPage : public PDFDictionary {
public:
    // `pageObject` is a reference to the page's dictionary or the dictionary itself.
    PDFPage(PDFDocument* document, PDFObject* pageObject, int sourcePage, int destinationPage);

    PDFDocument* getOwner() const { return owner_; }
    PDFObject* getPageIndObj() const { return pageObject_.get(); }
    int getSourceFilePageNo() const { return sourceFilePageNo_; }
    int getDestFilePageNo() const { return destFilePageNo_; }

    // Those of a page without boxes are 0.
    bool getPageSize(float& width, float& height);

private:
    PDFDocument* owner_;
    PDFSmartPtr<PDFObject> pageObject_;
    int sourceFilePageNo_;
    int destFilePageNo_;
};

}  // namespace PDF_Base
