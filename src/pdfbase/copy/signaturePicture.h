#pragma once

// For the library's own sources; not installed.

#include <map>
#include <set>

#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/reference.h"

namespace PDF_Base {

class PDFDocImpl;
class PDFDocument;

// The annotations with which a document shows its signatures. Some of these annotations don't name the field
// that they belong to, so the fields are read from the top of the form.
class SignatureWidgets {
public:
    void readForm(PDFDocImpl& document);
    void readField(PDFDocImpl& document, const IndirectObj& field);  // and all below it

    // Whether an annotation shows a signature. `annotation` is given as it stands in the page; its field may
    // be missing in the form.
    bool contains(PDFObject* annotation, PDFDocument& document) const;

    // Like pictureOfSignature(), but makes the picture only once for each annotation, because thousands of
    // pages may name the same one.
    PDFSmartPtr<PDFDictionary> pictureOf(PDFDictionary& annotation, PDFDocument& document);

    // Remembers a list of annotations. Returns true when the list is new.
    bool enterList(const IndirectObj& list) { return lists_.insert(list).second; }

private:
    std::set<IndirectObj> visited_;
    std::set<IndirectObj> found_;
    std::set<IndirectObj> lists_;
    struct Picture {
        PDFSmartPtr<PDFDictionary> original;
        PDFSmartPtr<PDFDictionary> picture;
    };
    std::map<const PDFDictionary*, Picture> pictures_;
};

// The picture of a signature as a stamp, for a copy of its page in another file, where the signature isn't
// valid. It doesn't become an unsigned field, because some readers draw a sign of their own over such fields.
// Returns null when there is nothing to see.
PDFSmartPtr<PDFDictionary> pictureOfSignature(PDFDictionary& annotation, PDFDocument& document);

}  // namespace PDF_Base
