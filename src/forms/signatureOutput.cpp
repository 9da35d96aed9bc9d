// CPDFAcroformEdit writes the document, and then puts the signature into the written file.

#include <algorithm>

#include "forms/acroformEdit.h"
#include "forms/fieldDrawing.h"
#include "forms/signaturePlaceholder.h"
#include "pdfbase/fields/signatureSearch.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/signature/documentSignature.h"
#include "pdfbase/signature/signatureContext.h"
#include "platform/silentStream.h"

namespace PDF_Acroform {

using namespace PDF_Base;

namespace {

bool isSeen(const CSigField* field) {
    PL_RectangleTD place;
    return field->getRectangle(place) && place.x1 != place.x2 && place.y1 != place.y2;
}

}  // namespace

void CPDFAcroformEdit::announceSignature() {
    std::vector<const CSigField*> begun;
    for (const auto& [dictionary, object] : handedOut_) {
        const auto* const field = dynamic_cast<const CSigField*>(object.get());
        if (field && field->getSigIndObj()) {
            begun.push_back(field);
        }
    }
    // Drawing fields that somebody has signed would make his signature invalid.
    if (std::ranges::any_of(begun, isSeen) && asksForDrawing(*document_) &&
        signaturesIn(*document_).empty()) {
        drawFields(*document_, UncertainForm::STAYS);
    }
    // An empty field counts, too. Not every program that signs there later says so in the form, and who signs
    // after that program mustn't change the form any more.
    document_->setHasSig(std::any_of(fields_.begin(0), fields_.end(0), [](const PDFAcroform* field) {
        return field->getAcroformType() == FIELD_SIGNATURE;
    }));
}

void CPDFAcroformEdit::write(std::ostream& output, OutputRequest request) {
    announceSignature();
    request.protection = protection_;
    document_->save(output, request);
}

void CPDFAcroformEdit::PDFAcroformOutput(std::ostream& output, bool incremental) {
    write(output, {.isUpdate = incremental});
}

void CPDFAcroformEdit::PDFAcroformOutput(std::ostream& output, FileArrangement& arrangement) {
    write(output, {.arrangement = std::shared_ptr<FileArrangement>(std::shared_ptr<void>(), &arrangement)});
}

std::int64_t CPDFAcroformEdit::getSignaturePos(PDFIndirect* reference) const {
    return reference ? document_->getSourceFileIndPos(reference) : -1;
}

void CPDFAcroformEdit::PDFSignatureOutput(std::iostream& output, std::int64_t offset, CryptoHandle key,
                                          CryptoHandle certificate, const TimeStamp* timeStamp,
                                          const CryptoHandle* chain, unsigned count, int digestKind) {
    const quillmark::SilentStream silent(output);
    // Without a key, signByteRange() also accepts a file that has no room for the signature.
    if (!hasPlaceholder(output, offset)) {
        throw Failure(Failure::SIGNATURE, "signature placeholder not found");
    }
    SignatureContext context(timeStamp, chain, count, digestKind);
    context.signByteRange(output, offset, key, certificate);
    const bool isSound = key && certificate ? isValidSignatureAt(output, offset, &context.signedRange())
                                            : canBeSignedAt(output, offset);
    if (!isSound) {
        throw Failure(Failure::UNSUPPORTED, "the signature isn't valid in this document");
    }
}

}  // namespace PDF_Acroform
