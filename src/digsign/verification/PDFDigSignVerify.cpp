// parse() reads the signature dictionary twice, once as it is stored and once decrypted: the signature itself
// is never encrypted, but the other texts in the dictionary may be. The signed bytes are digested when
// verify() or another function first has to judge the signature. The functions for time stamps are in
// signatureTimeStamp.cpp.

#include "digsign/verification/PDFDigSignVerify.h"

#include <ostream>

#include "digsign/certificates/PDFCertImpl.h"
#include "digsign/certificates/certificateDates.h"
#include "digsign/verification/PDFDigSignVerifyImpl.h"
#include "pdfbase/document/document.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/signature/signedAttributes.h"
#include "platform/cryptoStartup.h"

namespace PDF_DigSign {

using PDF_Base::objectAs;
using PDF_Base::PDFAcroform;
using PDF_Base::PDFDictionary;

namespace {

bool isName(PDF_Base::PDFObject* object, std::string_view text) {
    const auto* const name = objectAs<PDF_Base::PDFName>(object);
    return name && name->text() == text;
}

// The changes that the signature permits if it certifies the document, and whether it locks fields. There is
// no value when the signature has no /Reference, as is the case for most signatures.
std::optional<DocumentPermission> permissionOf(PDF_Base::PDFDocument& document, PDFAcroform& signature) {
    const auto* const references = objectAs<PDF_Base::PDFObjectArray>(signature.getContents("/Reference"));
    if (!references) {
        return std::nullopt;
    }
    DocumentPermission found;
    for (const auto& element : references->elements) {
        auto* const reference = PDF_Base::followed<PDFDictionary>(element.get(), &document);
        if (!reference) {
            continue;
        }
        PDF_Base::PDFObject* const method = entry(reference, "/TransformMethod", &document);
        auto* const parameters = entry<PDFDictionary>(reference, "/TransformParams", &document);
        const auto* const stated =
            parameters ? PDF_Base::numberIn(entry(parameters, "/P", &document)) : nullptr;
        if (stated) {
            found.permission = static_cast<PDF_Acroform::PL_VerifyDocPerm>(stated->getInt());
        } else if (isName(method, "/DocMDP")) {
            found.permission = PDF_Acroform::PL_VerifyDocPerm(2);  // what a certification without /P means
        } else if (isName(method, "/FieldMDP")) {
            found.locksFields = true;
        }
    }
    return found;
}

// Reads the signature in the field, if there is one. False when the signature cannot be used.
bool readSignature(ParsedSignature& state) {
    PDF_Base::PDFSmartPtr<PDFDictionary> dictionary;
    const PDFAcroform::SignatureState found = state.field->getSignature(dictionary, false);
    if (found != PDFAcroform::SignatureState::PRESENT) {
        return found == PDFAcroform::SignatureState::NONE;
    }
    auto value = PDF_Base::DocumentSignature::read(*state.field, *dictionary);
    if (!value || state.field->getSignature(dictionary, true) != PDFAcroform::SignatureState::PRESENT) {
        return false;
    }
    state.value = std::move(value);
    state.dictionary = std::make_unique<PDFAcroform>(dictionary, state.document);
    PDF_Base::PDFObject* const filter = state.dictionary->getContents("/Filter");
    if (!filter) {
        return false;
    }
    const auto* const filterName = objectAs<PDF_Base::PDFName>(filter);
    state.isPfuSignature = filterName && filterName->text().starts_with("/PFUP.TimeStamp");
    state.permission = permissionOf(*state.document, *state.dictionary);
    return true;
}

bool readField(ParsedSignature& state) {
    state.field = state.signatureField ? state.signatureField->getacroform() : nullptr;
    state.document = state.field ? state.field->getDoc() : nullptr;
    if (!state.document || !readSignature(state)) {
        return false;
    }
    // A signature counts even without a page; an empty field without a page is of no use.
    if (state.field->getPageIndirect()) {
        state.pageNumber = state.field->getPageNo();
        if (state.pageNumber == 0) {
            state.pageNumber = state.document->getPageNum();
        }
    }
    return state.value || state.pageNumber > 0;
}

void append(X509* certificate, std::vector<PDFCert>& certificates) {
    assign(certificates.emplace_back(), quillmark::shared(certificate));
}

}  // namespace

PDF_Base::SignatureVerdict ParsedSignature::judge() const {
    return isSigned() ? value->judge(*document) : PDF_Base::SignatureVerdict::INVALID;
}

bool appendCertificates(const PDF_Base::SignedData& data, const std::function<void()>& judge,
                        std::vector<PDFCert>& certificates) {
    if (!data.signerInfo()) {
        return false;
    }
    if (data.certificates().size() > 1) {
        judge();
    }
    if (X509* const signer = data.signer()) {
        append(signer, certificates);
        for (const quillmark::X509Owner& certificate : data.certificates()) {
            if (certificate.get() != signer) {
                append(certificate.get(), certificates);
            }
        }
    }
    return true;
}

PDFDigSignVerify::PDFDigSignVerify() : impl_(new PDFDigSignVerifyImpl) {}
PDFDigSignVerify::PDFDigSignVerify(const PDFDigSignVerify&) = default;
void PDFDigSignVerify::operator=(const PDFDigSignVerify& other) {
    impl_ = other.impl_;
}
PDFDigSignVerify::~PDFDigSignVerify() = default;

void PDFDigSignVerify::clear() {
    impl_->state = ParsedSignature();
}

bool PDFDigSignVerify::parse(PDF_Acroform::CSigField* field) {
    quillmark::startCrypto();
    clear();
    ParsedSignature& state = impl_->state;
    state.signatureField = field;
    try {
        state.parsed = readField(state);
    } catch (const std::bad_alloc&) {  // a lack of memory says nothing about the signature
        throw;
    } catch (const std::exception&) {  // the document cannot be read
    }
    return state.parsed;
}

bool PDFDigSignVerify::getHasSigned() const {
    return impl_->state.isSigned();
}

bool PDFDigSignVerify::verify() const {
    return impl_->state.judge() == PDF_Base::SignatureVerdict::VALID;
}

bool PDFDigSignVerify::canBeJudged() const {
    return impl_->state.judge() != PDF_Base::SignatureVerdict::NOT_JUDGED;
}

bool PDFDigSignVerify::isDocumentTimeStamp() const {
    return impl_->state.isDocumentTimeStamp();
}

bool PDFDigSignVerify::coversWholeInput() const {
    const ParsedSignature& state = impl_->state;
    return state.isSigned() && state.value->isLast(*state.document);
}

bool PDFDigSignVerify::getSignedVerPdf(std::ostream& out) const {
    const ParsedSignature& state = impl_->state;
    const auto write = [&out](std::string_view block) {
        return out.write(block.data(), static_cast<std::streamsize>(block.size())).good();
    };
    return state.isSigned() && state.value->range && state.value->isOpen() &&
           PDF_Base::readRange(*state.document->getIstream(), 0, state.value->range->end(), write);
}

bool PDFDigSignVerify::getContents(std::ostream& out) const {
    const ParsedSignature& state = impl_->state;
    return state.isSigned() &&
           out.write(state.value->contents.data(), static_cast<std::streamsize>(state.value->contents.size()))
               .good();
}

std::string PDFDigSignVerify::getSignedDate() const {
    const ParsedSignature& state = impl_->state;
    const CMS_SignerInfo* const signer =
        state.isSigned() && state.value->data ? state.value->data->signerInfo() : nullptr;
    return signer ? dateText(PDF_Base::signingTimeOf(*signer)) : std::string();
}

bool PDFDigSignVerify::getCerts(std::vector<PDFCert>& certificates) const {
    const ParsedSignature& state = impl_->state;
    return state.isSigned() && state.value->data &&
           appendCertificates(
               *state.value->data, [&] { state.judge(); }, certificates);
}

bool PDFDigSignVerify::getPermission(PDF_Acroform::PL_VerifyDocPerm& permission, bool& locksFields) const {
    const ParsedSignature& state = impl_->state;
    if (!state.parsed || !state.permission) {
        return false;
    }
    permission = state.permission->permission;
    locksFields = state.permission->locksFields;
    return true;
}

int PDFDigSignVerify::getPageNum() const {
    return impl_->state.pageNumber;
}

PDF_Acroform::CSigField* PDFDigSignVerify::getSigPtr() const {
    return impl_->state.signatureField;
}

PDFAcroform* PDFDigSignVerify::getAcroform() const {
    return impl_->state.field;
}

PDFAcroform* PDFDigSignVerify::getSigDict() const {
    return impl_->state.dictionary.get();
}

PDF_Base::PDFDocument* PDFDigSignVerify::getDoc() const {
    return impl_->state.document;
}

}  // namespace PDF_DigSign
