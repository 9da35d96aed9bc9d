#pragma once

// For the library's own sources; not installed.

#include <map>

#include "pdfbase/copy/copiedFields.h"
#include "pdfbase/copy/copyKey.h"
#include "pdfbase/object/reference.h"

namespace PDF_Base {

class PDFDocImpl;
class PDFPage;

// What pages of other documents said when this document took them. An added page follows the other document.
// But a program may fill in a template for one customer after the other, and add its pages each time. So when
// a page is added again after a change, the page that was added first goes back to what it was at that time,
// and doesn't change any more. So do all other pages of the template that were filled in when they were
// added: they may belong to customers who get no second copy.
class LetterPages {
public:
    explicit LetterPages(PDFDocImpl& document) : document_(document) {}

    // Called when the document has taken a page that it didn't have.
    void remember(PDFPage& page);
    // Called before the document takes a page that it may have already.
    void recall(const CopyKey& original);
    // Called when an added page is deleted.
    void forget(const PDFPage& page);

private:
    struct AddedPage {
        PDFPage* page = nullptr;
        // Copies of the objects that the page showed then, but that the other document's file doesn't have.
        std::map<IndirectObj, PDFSmartPtr<PDFObject>> changed;
        FieldStates fields;
        bool isFilledIn = false;
        int looks = 0;  // how often nothing had changed
    };
    using AddedPages = std::map<CopyKey, AddedPage>;  // by the pages in the other documents
    class PastObjects;

    bool takeBack(AddedPages::iterator added, bool isForGood);
    void showPast(const AddedPage& then, PastObjects& past);
    void takeDictionary(PDFPage& page);
    void takeAnnotations(const AddedPage& then, const PastObjects& past);
    template <class Make>
    PDFSmartPtr<PDFObject> pastObject(const AddedPage& then, const CopyKey& key, Make make);

    PDFDocImpl& document_;
    AddedPages addedPages_;
    // What each field with several kids said last when somebody asked. It may have thousands of kids, so the
    // pages that were added at the same time share it.
    struct PastField {
        std::size_t state = 0;
        PDFSmartPtr<PDFObject> object;
    };
    std::map<CopyKey, PastField> pastFields_;
};

}  // namespace PDF_Base
