#pragma once

// For the library's own sources; not installed.

#include <map>
#include <set>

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

    // Gives a page that has its own dictionary copies of its annotations and fields, as a page gets that is
    // added again. The fields get other names.
    void copyAnnotations(PDFPage& page);
    // Whether a field on this page of another document has changed since this document has its own version.
    bool hasOlderFields(PDFPage& page);
    // Called before annotations of another document are read to find out what they show. Throws a Failure
    // when reading all pages would take too long.
    void payForReading(const PDFObjectArray* annotations, const PDFDocImpl& source);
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
        int pages = 0;          // how many pages of the document have it
        std::size_t state = 0;  // for a field with several kids: what it said in the other document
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
// Whether the object is a page, a branch of the page tree or the catalog.
bool isPageTreePart(const PDFDictionary& object);
// Returns a reference to an object that has a number.
PDFIndirect referenceTo(const CopyKey& object);

}  // namespace PDF_Base
