#pragma once

// For the library's own sources; not installed.

#include <set>

#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/reference.h"

namespace PDF_Base {

class PDFDocImpl;
class PDFDocument;

// The annotations with which a document shows its signatures. Some don't name the field that they belong to,
// so the fields are read from the top of the form.
class SignatureWidgets {
public:
    void readForm(PDFDocImpl& document);
    void readField(PDFDocImpl& document, const IndirectObj& field);  // and all below it

    // For an annotation as it stands in the page. The form need not list its field.
    bool contains(PDFObject* annotation, PDFDocument& document) const;

private:
    std::set<IndirectObj> visited_;
    std::set<IndirectObj> found_;
};

// What stays of such an annotation on a page of another file, where the signature ends: its picture, as a
// stamp. As a field that waits for a signature some readers would draw their own sign over it. Null when
// there is nothing to see.
PDFSmartPtr<PDFDictionary> pictureOfSignature(PDFDictionary& annotation, PDFDocument& document);

}  // namespace PDF_Base
