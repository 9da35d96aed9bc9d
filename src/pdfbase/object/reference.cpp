#include "pdfbase/object/reference.h"

#include "pdfbase/document/document.h"

namespace PDF_Base {

void PDFIndirect::init(const PDFIndirect& other) {
    PDFObject::operator=(other);
    reference_ = other.reference_;
}

void PDFIndirect::operator=(const PDFIndirect& other) {
    init(other);
    document_ = other.document_;
}

PDFObject* PDFIndirect::parse(PDFDocument* document, ParseType) {
    return document ? document->parseIndirectObj(this, true) : nullptr;
}

PDFObject* resolved(PDFObject* value) {
    auto* const reference = objectAs<PDFIndirect>(value);
    return reference ? reference->parse(reference->getDoc()) : value;
}

PDFSmartPtr<PDFObject> PDFIndirect::clone(bool) {
    return makeObject<PDFIndirect>(reference_.number, reference_.generation, document_);
}

}  // namespace PDF_Base
