#pragma once

// For the library's own sources; not installed.

#include <map>
#include <set>

#include "pdfbase/copy/copiedFields.h"
#include "pdfbase/copy/copyKey.h"
#include "pdfbase/io/unpackingBudget.h"
#include "pdfbase/object/array.h"
#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/reference.h"

namespace PDF_Base {

class PDFDocImpl;
class PDFPage;

// What a document changes on pages that it took from other documents. The other documents, and all others
// that took the same pages, must stay as they are. So the page gets a dictionary and resources of its own,
// and the document gets versions of its own of the annotations, to which the page then refers. The versions
// are objects of the document, but a save doesn't write them there. It copies them in the place of the
// originals, so that all other objects that refer to an original, such as the fields of a form, have the
// changed one.
class OwnVersions {
public:
    explicit OwnVersions(PDFDocImpl& document) : document_(document) {}

    // Gives an added page a dictionary of its own. When the page comes from a document that has changed it,
    // the changes come along.
    void takePage(PDFPage& page);
    // Gives a page that has its own dictionary its own resources or annotations, too, if `key` names them.
    void takeShared(PDFPage& page, const PDFName& key);

    // An added page follows the other document. But a program may fill in a template for one customer after
    // the other, and add its page each time. So when a page is added again, the page that was added first
    // goes back to what it was at that time, and doesn't change any more.
    void remember(PDFPage& page);
    void recall(const CopyKey& page);
    // Whether a field on this page of another document says something else than on a remembered page. The
    // two pages then belong to different customers, and can't have one field.
    bool hasOtherFields(PDFPage& page);
    // Called when an added page is deleted. When it is added again, it is as in the other document.
    void forget(const PDFPage& page);

    // Says that a page of another document has got another size in this document. The destinations that lead
    // to this page belong to the other document, so only their copies are scaled.
    void scaleDestinationsTo(const CopyKey& page, float horizontal, float vertical);
    // Returns a scaled copy of a destination of `source`; null when the destination stays as it is.
    PDFSmartPtr<PDFObjectArray> scaled(const PDFObjectArray* destination, const PDFDocImpl& source) const;

    // Identifies the original of a version, or any other object of the document itself.
    CopyKey originalOf(const IndirectObj& reference) const;
    struct Version {
        PDFSmartPtr<PDFIndirect> reference;
        int pages = 0;  // how many pages of the document have it
    };
    const std::map<CopyKey, Version>& all() const { return versions_; }  // by the originals

private:
    // New annotations that another document has put on the page, and their copies.
    using AddedObjects = std::map<CopyKey, PDFSmartPtr<PDFIndirect>>;
    UnpackingBudget& budgetFor(const PDFDocImpl& source);
    void takeResources(PDFPage& page);
    void takeAnnotations(PDFPage& page);
    PDFDictionary* take(PDFObject* value, const PDFPage& page, AddedObjects& added);
    void redirect(PDFObject& holder, const AddedObjects& added) const;

    PDFDocImpl& document_;
    std::map<CopyKey, Version> versions_;
    std::map<const PDFPage*, std::set<CopyKey>> originalsOn_;
    std::map<IndirectObj, CopyKey> originals_;  // by the references to the versions
    struct AddedPage {
        PDFPage* page = nullptr;
        // Copies of the objects that the page showed then, but that the other document's file doesn't have.
        std::map<IndirectObj, PDFSmartPtr<PDFObject>> changed;
        FieldStates fields;
    };
    std::map<CopyKey, AddedPage> addedPages_;  // by the pages in the other documents
    struct SharedField {
        std::size_t state = 0;
        int pages = 0;  // how many pages of `addedPages_` have it
    };
    std::map<CopyKey, SharedField> sharedFields_;
    // How much may still be read in other documents to find out what their pages show. Thousands of pages may
    // share long contents or lists of annotations.
    std::map<const PDFDocImpl*, UnpackingBudget> budgets_;
    struct Scale {
        float horizontal = 1;
        float vertical = 1;
    };
    std::map<CopyKey, Scale> scales_;  // by the pages
};

// Identifies the object that a reference leads to, or the original of this object when it is a version of its
// own that some document has. `document` is for references that name none.
CopyKey originalKey(const PDFIndirect& reference, const PDFDocImpl& document);
// Returns a reference to an object that has a number.
PDFIndirect referenceTo(const CopyKey& object);

}  // namespace PDF_Base
