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
    void readField(PDFDocImpl& document, const IndirectObj& field);  // reads the fields below it, too

    // Whether an annotation shows a signature. `annotation` is an element of the page's /Annots: the
    // annotation itself or a reference to it. The form needn't list the field of the annotation.
    bool contains(PDFObject* annotation, PDFDocument& document) const;

    // Like pictureOfSignature(), but makes the picture only once for each annotation, because thousands of
    // pages may show the same annotation.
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

// Returns a stamp annotation that looks like the signature; null when the signature has no appearance or no
// size. A copy of the page gets this stamp, because the signature isn't valid there. The copy doesn't get an
// unsigned field with the same look, because some viewers draw a sign of their own over such fields.
PDFSmartPtr<PDFDictionary> pictureOfSignature(PDFDictionary& annotation, PDFDocument& document);

}  // namespace PDF_Base
