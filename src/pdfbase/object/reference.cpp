#include "pdfbase/object/reference.h"

namespace PDF_Base {

void PDFIndirect::init(const PDFIndirect& other) {
    PDFObject::operator=(other);
    reference_ = other.reference_;
}

void PDFIndirect::operator=(const PDFIndirect& other) {
    init(other);
    document_ = other.document_;
}

bool isSameObject(const PDFObject* first, const PDFObject* second) {
    if (first == second) {
        return true;
    }
    const auto* const a = dynamic_cast<const PDFIndirect*>(first);
    const auto* const b = dynamic_cast<const PDFIndirect*>(second);
    return a && b && a->getReference() == b->getReference();
}

PDFSmartPtr<PDFObject> PDFIndirect::clone(bool) {
    return makeObject<PDFIndirect>(reference_.number, reference_.generation, document_);
}

}  // namespace PDF_Base
