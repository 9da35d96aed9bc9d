#pragma once

// For the library's own sources; not installed.

#include <map>

#include "pdfbase/copy/copyKey.h"
#include "pdfbase/object/array.h"
#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/reference.h"

namespace PDF_Base {

class PDFDocImpl;
class PDFPage;

// Called when a page that somebody has changed is copied or added to one more document. The changed and new
// annotations in its dictionary become objects of `source`, the document that the page came from first.
// Fields have the original widgets again, because the form knows only these.
void lendAnnotations(PDFDictionary& page, PDFDocImpl& source);

// What a document changes on pages that it took from other documents. The other documents, and all others
// that took the same pages, must stay as they are. So the document gets versions of its own of the objects
// that may change, and the page refers to these versions. They are objects of the document, but a save
// doesn't write them there. It copies them in the place of the originals, so that all other objects that
// refer to an original, such as the fields of a form, have the changed one.
class OwnVersions {
public:
    explicit OwnVersions(PDFDocImpl& document) : document_(document) {}

    // Gives an added page a dictionary and resources of its own.
    void takePage(PDFPage& page);
    // The same for the annotations of a page that has its own dictionary.
    void takeAnnotations(PDFPage& page);

    // Says that a page of another document has got another size in this document. The destinations that lead
    // to this page belong to the other document, so only their copies are scaled.
    void scaleDestinationsTo(const CopyKey& page, float horizontal, float vertical);
    // Returns a scaled copy of a destination of `source`; null when the destination stays as it is.
    PDFSmartPtr<PDFObjectArray> scaled(const PDFObjectArray* destination, const PDFDocImpl& source) const;

    // Returns the reference to the original when `reference` leads to one of the versions, otherwise
    // `reference` itself.
    const PDFIndirect& originalOf(const PDFIndirect& reference) const;
    // The references to the versions, by the originals.
    const std::map<CopyKey, PDFSmartPtr<PDFIndirect>>& all() const { return versions_; }

private:
    PDFDictionary* take(PDFObject* value);
    void redirect(PDFObject& holder) const;

    PDFDocImpl& document_;
    std::map<CopyKey, PDFSmartPtr<PDFIndirect>> versions_;
    std::map<IndirectObj, PDFSmartPtr<PDFIndirect>> originals_;  // by the references to the versions
    struct Scale {
        float horizontal = 1;
        float vertical = 1;
    };
    std::map<CopyKey, Scale> scales_;  // by the pages
};

}  // namespace PDF_Base
