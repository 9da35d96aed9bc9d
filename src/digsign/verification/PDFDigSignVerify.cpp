// parse() reads the signature dictionary twice in an encrypted document: once as stored, for the signature
// itself is never encrypted, and once decrypted for its texts. The signed bytes are digested when a question
// first needs them. Time stamps have a file of their own.

#include "digsign/verification/PDFDigSignVerify.h"

#include <ostream>

#include "digsign/certificates/certificateDates.h"
#include "digsign/verification/PDFDigSignVerifyImpl.h"
#include "digsign/verification/signedData.h"
#include "pdfbase/document/document.h"
#include "pdfbase/object/entries.h"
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

// What a certification permits and whether fields are locked; nothing when neither is the signature's
// purpose.
std::optional<DocumentPermission> permissionOf(PDF_Base::PDFDocument& document, PDFAcroform& signature) {
    const auto* const references = objectAs<PDF_Base::PDFObjectArray>(signature.getContents("/Reference"));
    if (!references) {
        return std::nullopt;
    }
    DocumentPermission found;
    for (const auto& element : references->elements) {
        auto* const indirect = objectAs<PDF_Base::PDFIndirect>(element.get());
        auto* const reference =
            objectAs<PDFDictionary>(indirect ? document.parseIndirectObj(indirect) : element.get());
        if (!reference) {
            continue;
        }
        PDF_Base::PDFObject* const method = reference->getParsedValueOf(&document, "/TransformMethod");
        auto* const parameters = entry<PDFDictionary>(reference, "/TransformParams", &document);
        const auto* const stated =
            parameters ? PDF_Base::numberIn(parameters->getParsedValueOf(&document, "/P")) : nullptr;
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

// The signature in the field, if there is one. False when it cannot be used.
bool readSignature(ParsedSignature& state) {
    PDF_Base::PDFSmartPtr<PDFDictionary> dictionary;
    const PDFAcroform::SignatureState found = state.field->getSignature(dictionary, false);
    if (found != PDFAcroform::SignatureState::PRESENT) {
        return found == PDFAcroform::SignatureState::NONE;
    }
    auto contents = storedContents(*state.document, *dictionary);
    if (!contents || state.field->getSignature(dictionary, true) != PDFAcroform::SignatureState::PRESENT) {
        return false;
    }
    state.contents = std::move(*contents);
    state.dictionary = std::make_unique<PDFAcroform>(dictionary, state.document);
    PDF_Base::PDFObject* const filter = state.dictionary->getContents("/Filter");
    if (!filter) {
        return false;
    }
    const auto* const filterName = objectAs<PDF_Base::PDFName>(filter);
    state.isPfuSignature = filterName && filterName->text().starts_with("/PFUP.TimeStamp");
    const auto* start = reinterpret_cast<const unsigned char*>(state.contents.data());
    state.signature.reset(d2i_PKCS7(nullptr, &start, static_cast<long>(state.contents.size())));
    state.readTokens();
    state.range = checkedByteRange(*state.document, *dictionary, state.contents);
    state.permission = permissionOf(*state.document, *state.dictionary);
    return true;
}

bool readField(ParsedSignature& state) {
    state.field = state.signatureField ? state.signatureField->getacroform() : nullptr;
    state.document = state.field ? state.field->getDoc() : nullptr;
    if (!state.document || !readSignature(state)) {
        return false;
    }
    if (!state.field->getPageIndirect()) {
        return false;
    }
    state.pageNumber = state.field->getPageNo();
    if (state.pageNumber == 0) {
        state.pageNumber = state.document->getPageNum();
    }
    return state.pageNumber > 0;
}

// Null when the signature cannot be one over the document.
BIO* digestsOf(ParsedSignature& state) {
    if (!state.digests && state.parsed && state.range && !signersOf(state.signature.get()).empty()) {
        state.digests = digestFile(*state.signature, *state.document->getIstream(), *state.range);
    }
    return state.digests.get();
}

}  // namespace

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
    } catch (const std::exception&) {  // the document cannot be read
    }
    return state.parsed;
}

bool PDFDigSignVerify::getHasSigned() const {
    return impl_->state.isSigned();
}

bool PDFDigSignVerify::verify() const {
    ParsedSignature& state = impl_->state;
    BIO* const digests = digestsOf(state);
    return digests && checkSigners(*state.signature, *digests) == SignedDataState::VALID;
}

bool PDFDigSignVerify::coversWholeInput() const {
    const ParsedSignature& state = impl_->state;
    return state.parsed && state.range &&
           PDF_Base::coversWholeInput(*state.document->getIstream(), *state.range);
}

bool PDFDigSignVerify::getSignedVerPdf(std::ostream& out) const {
    const ParsedSignature& state = impl_->state;
    const auto write = [&out](std::string_view block) {
        return out.write(block.data(), static_cast<std::streamsize>(block.size())).good();
    };
    return state.parsed && state.range &&
           PDF_Base::readRange(*state.document->getIstream(), 0, state.range->end(), write);
}

bool PDFDigSignVerify::getContents(std::ostream& out) const {
    const ParsedSignature& state = impl_->state;
    return state.isSigned() &&
           out.write(state.contents.data(), static_cast<std::streamsize>(state.contents.size())).good();
}

std::string PDFDigSignVerify::getSignedDate() const {
    const ParsedSignature& state = impl_->state;
    std::string date;
    if (!state.isSigned()) {
        return date;
    }
    for (const PKCS7_SIGNER_INFO* signer : signersOf(state.signature.get())) {
        const ASN1_TYPE* const time = PKCS7_get_signed_attribute(signer, NID_pkcs9_signingTime);
        if (time && (time->type == V_ASN1_UTCTIME || time->type == V_ASN1_GENERALIZEDTIME)) {
            date = dateText(time->value.utctime);
        }
    }
    return date;
}

bool PDFDigSignVerify::getCerts(std::vector<PDFCert>& certificates) const {
    ParsedSignature& state = impl_->state;
    return state.isSigned() && state.signature &&
           appendCertificates(
               *state.signature, [&] { return digestsOf(state); }, certificates);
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
