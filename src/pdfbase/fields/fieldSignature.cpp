// Reads the signature in a field's /V, and verifies it against the document's source.

#include "pdfbase/document/documentState.h"
#include "pdfbase/fields/acroform.h"
#include "pdfbase/fields/fieldValue.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/signature/documentSignature.h"
#include "pdfbase/signature/signatureContext.h"

namespace PDF_Base {

namespace {

// Whether the file doesn't have the object, so that the reference stands for null. An object that is there,
// but can't be read, isn't missing.
bool isMissing(PDFDocument& document, const PDFIndirect& reference) {
    const XRefEntries& entries = document.getDocImpl()->source.xrefEntries;
    const auto found = entries.find(reference.getReference());
    return found == entries.end() || found->second.kind == XRefEntry::FREE;
}

}  // namespace

PDFObject* valueOf(PDFDocument* document, const PDFDictionary& field) {
    PDFObject* const value = field.getValueOf("/V");
    const auto* const reference = objectAs<PDFIndirect>(value);
    const PDFObject* const found = followed(value, document);
    const bool isEmpty =
        found ? !isPresent(found) : reference && document && isMissing(*document, *reference);
    return isEmpty ? nullptr : value;
}

PDFAcroform::SignatureState PDFAcroform::getSignature(PDFSmartPtr<PDFDictionary>& signature,
                                                      bool decrypt) const {
    signature = nullptr;
    PDFSmartPtr<PDFObject> value =
        above_.value ? above_.value : PDFSmartPtr<PDFObject>(dictionary_->getValueOf("/V"));
    if (auto* const reference = objectAs<PDFIndirect>(value.get())) {
        if (!document_) {
            return SignatureState::UNUSABLE;
        }
        const PDFSmartPtr<PDFObject> held = value;
        value = document_->parseIndirectObj(reference, decrypt);
        if (!value && !isMissing(*document_, *reference)) {
            return SignatureState::UNUSABLE;
        }
    }
    if (!isPresent(value.get())) {
        return SignatureState::NONE;
    }
    signature = value.get();
    return signature ? SignatureState::PRESENT : SignatureState::UNUSABLE;
}

bool PDFAcroform::verifySignature(const CryptoHandle* trusted, int count, std::ostream& report) const {
    if (!document_) {
        return false;
    }
    PDFSmartPtr<PDFDictionary> signature;
    const SignatureState state = getSignature(signature, false);
    if (state != SignatureState::PRESENT) {
        return state == SignatureState::NONE;
    }
    const auto value = DocumentSignature::read(*this, *signature);
    return value && value->range && SignatureContext().verify(*document_, *value, trusted, count, report);
}

}  // namespace PDF_Base
