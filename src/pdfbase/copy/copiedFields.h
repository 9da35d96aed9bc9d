#pragma once

// For the library's own sources; not installed.

#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "pdfbase/copy/signaturePicture.h"
#include "pdfbase/object/array.h"
#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/reference.h"

namespace PDF_Base {

class PDFDocImpl;

// The form fields on pages that a document has more than once. The second copies of two pages share the
// second copy of a field that stands on both, as the pages themselves share the field; third copies likewise.
//
// It also knows what the form lists: there may be ten thousands of fields, and as many pages that ask.
class CopiedFields {
public:
    struct Copy {
        PDFSmartPtr<PDFDictionary> original;
        PDFSmartPtr<PDFIndirect> reference;
        // Where the original has the kids that were copied; behind the last one the next is looked for first.
        std::vector<std::size_t> taken;
        std::size_t next = 0;
    };
    Copy& copyOf(PDFDictionary& original, int time) { return copies_[{&original, time}]; }

    // Finds out what was added to the form since the last call.
    void readForm(PDFDocImpl& document);
    bool isListed(const IndirectObj& field) const { return listed_.contains(field); }
    // A copy of a listed field gets a name of its own.
    void list(PDFDocImpl& document, const PDFIndirect& copy);

    std::map<IndirectObj, int> timesAgain;  // how often each page came once more
    // Copies of another document's fields: its form stays as it is.
    std::vector<PDFSmartPtr<PDFIndirect>> unlisted;
    SignatureWidgets signatures;

private:
    void know(PDFDocImpl& document, const PDFIndirect& field);

    std::map<std::pair<const PDFDictionary*, int>, Copy> copies_;
    const PDFObjectArray* form_ = nullptr;
    std::size_t elementsRead_ = 0;
    PDFSmartPtr<PDFObject> lastRead_;
    std::set<IndirectObj> listed_;
    std::set<std::string> names_;
};

}  // namespace PDF_Base
