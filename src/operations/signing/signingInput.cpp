// All signature fields of a document are read once, to know what may still be done with it.

#include <array>
#include <istream>
#include <map>
#include <set>
#include <sstream>

#include "forms/fieldDrawing.h"
#include "operations/certificates/certRecords.h"
#include "operations/documentFrame.h"
#include "operations/signing/signingContext.h"
#include "pdfbase/fields/signatureSearch.h"
#include "pdfbase/security/pdfEncrypt.h"
#include "pdfbase/signature/byteRange.h"

namespace QMPlexaCP {

using PDF_Acroform::CPDFAcroformEdit;
using PDF_Acroform::PDFSTATE;

namespace {

std::string contentsOf(const PDF_DigSign::PDFDigSignVerify& signature) {
    std::ostringstream contents;
    return signature.getContents(contents) ? contents.str() : std::string();
}

// Whether another program has changed what the signature covers. Programs that write the document anew leave
// no acceptable range. Some programs on Node.js replace the line end behind the signed bytes before they add
// theirs. Comparing the digest takes long for large files, so it is done only where this end looks changed.
bool isBroken(const PDF_DigSign::PDFDigSignVerify& signature, const std::string& contents) {
    PDF_Base::PDFDocument& document = *signature.getDoc();
    const auto range =
        PDF_Base::checkedByteRange(document, *signature.getSigDict()->getAcroformDic(), contents);
    return !range || (!PDF_Base::endsLikeDocument(*document.getIstream(), *range) &&
                      signature.canBeJudged() && !signature.verify());
}

}  // namespace

void SigningContext::open(std::unique_ptr<std::istream> source, const char* password,
                          const QmCertInfo& certificate) {
    state_ = State();
    try {
        state_.source = std::move(source);
        openForm(password, certificate);
        scanFields();
    } catch (...) {
        state_ = State();
        throw;
    }
}

void SigningContext::openForm(const char* password, const QmCertInfo& certificate) {
    const PDF_DigSign::PDFCert& holder = certificate.getCertInfo()->certificate;
    const bool hasKey = certificate.getHasCetificate() && certificate.getHasPrivateKey();
    PDF_Base::DocumentKey key{.password = password ? password : ""};
    if (hasKey) {
        key.privateKey = holder.getPKey();
        key.certificate = holder.getX509();
    }
    state_.source->seekg(0);
    state_.document =
        std::make_shared<PDF_Base::OpenedDocument>(*state_.source, key, PDF_Base::OpenedFor::UPDATING);
    PDFSTATE state = PDF_Acroform::FORM_NOT_READABLE;
    state_.form = std::make_unique<CPDFAcroformEdit>(state_.document, state);
    if (state != PDF_Acroform::FORM_OPEN) {
        throw QmToolException(state == PDF_Acroform::FORM_NEEDS_PASSWORD
                                  ? (password ? QM_ERROR_DECRYPT_KEY : QM_ERROR_DECRYPT_PASSWORD)
                              : state == PDF_Acroform::FORM_NEEDS_KEY
                                  ? (hasKey ? QM_ERROR_DECRYPT_KEY : QM_ERROR_CERTIFICATE)
                                  : QM_ERROR_DIGSIGN,
                              state_.document->obstacle());
    }
    PDF_Base::PDFDocument& document = state_.document->document();
    state_.isDrawnFromXml = PDF_Acroform::isDrawnFromXml(document);
    const bool isForRecipients = document.getEncrypt()->getFilterType() == PDF_Base::FILTER_PUBLIC_KEY;
    state_.lasting.isCertificateEncrypted = document.isEncrypted() && isForRecipients;
    // A document without a user password may be protected all the same.
    state_.lasting.isPasswordEncrypted = document.isEncrypted() && !isForRecipients;
    if (const auto& denied = state_.document->deniedRights(); isForRecipients && denied.modify) {
        state_.certificateEdit = denied.fillIn && denied.annotate ? EDIT_NONE : EDIT_FILL_IN;
    }
}

void SigningContext::scanFields() {
    // The fields by the position where the signed bytes end. Several signatures may state the same position,
    // and any of them may be forged, so none is left out.
    std::multimap<std::int64_t, int> fieldsByEnd;
    // A signature may be made elsewhere and put into the file later. Until then, /Contents consists of zero
    // bytes, at least as many as this.
    constexpr std::size_t smallestRoom = 256;
    std::set<std::string> readContents;
    std::set<const PDF_Base::PDFDictionary*> readSignatures;  // many fields may name the same signature
    PDF_DigSign::PDFDigSignVerify signature;
    auto field = signatureFrom(state_.form->findFirstAcroform(0));
    for (int number = 1; field; ++number, field = signatureFrom(state_.form->findNextAcroform())) {
        const bool isRead = signature.parse(field.get());
        state_.hasSignatureFields |= isRead;
        // Signatures that we can't read count, too. Otherwise the document could count as unsigned, and the
        // whole file could be written anew, which would destroy these signatures.
        state_.fieldCount = number;
        state_.hasUnreadableSignature |= !isRead && isSignedField(*field);
        state_.isSigned |= signature.getHasSigned();
        if (isRead && signature.getHasSigned()) {
            std::array<long, 4> range{};
            signature.getSigDict()->getByteRange(range[0], range[1], range[2], range[3]);
            fieldsByEnd.emplace(endOf({range[0], range[1], range[2], range[3]}), number);
            if (readSignatures.insert(signature.getSigDict()->getAcroformDic().get()).second) {
                const std::string contents = contentsOf(signature);
                const bool isUnfinished =
                    contents.size() >= smallestRoom && contents.find_first_not_of('\0') == std::string::npos;
                state_.hasUnfinishedSignature |= isUnfinished;
                state_.hasBrokenSignature |= !isUnfinished && isBroken(signature, contents);
                readContents.insert(contents);
            }
            PDF_Acroform::PL_VerifyDocPerm permission{};
            bool locksFields = false;
            if (!state_.isCertified() && signature.getPermission(permission, locksFields)) {
                state_.certifiedPermission = permission;  // 0 when the signature doesn't certify
            }
        }
    }
    for (const std::string& contents : PDF_Base::signaturesIn(*state_.form->getDoc())) {
        state_.hasUnreadableSignature |= !readContents.contains(contents);
    }
    // A document whose cross references were damaged may have lost its signatures. So the document counts as
    // signed when it may hold signatures.
    state_.hasUnreadableSignature |= state_.document->isRebuilt() && !state_.isSigned &&
                                     PDF_Base::mayHoldSignatures(*state_.form->getDoc());
    state_.isSigned |= state_.hasUnreadableSignature;
    if (state_.isSigned) {
        for (const auto& [covered, handle] : state_.fields) {
            covered->setCovered();
        }
    }
    for (const auto& [end, number] : fieldsByEnd) {
        state_.signingOrder.push_back(number);
    }
}

}  // namespace QMPlexaCP
