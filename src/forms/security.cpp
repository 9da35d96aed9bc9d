// Between the description of a document's security and its security handler.

#include <algorithm>
#include <cstring>
#include <string_view>
#include <vector>

#include "forms/acroformEdit.h"
#include "pdfbase/security/pdfEncrypt.h"

namespace PDF_Acroform {

using namespace PDF_Base;

namespace {

void putPassword(unsigned char (&field)[33], const char* bytes, unsigned length) {
    std::copy_n(bytes, std::min<std::size_t>(length, PdfCommon::PassWordTD::limit), field);
}

unsigned passwordLength(const unsigned char (&field)[33]) {
    return static_cast<unsigned>(strnlen(reinterpret_cast<const char*>(field), PdfCommon::PassWordTD::limit));
}

}  // namespace

// Before anything is set for the output: the handler keeps some settings of both in one place.
void CPDFAcroformEdit::rememberSecurity() {
    if (!document_->isEncrypted()) {
        return;
    }
    const PDFEncrypt& security = *document_->getEncrypt();
    const bool isForRecipients = security.getFilterType() == FILTER_PUBLIC_KEY;
    const int permissions = security.getAllowFlag();
    sourceSecurity_.denied =
        PdfCommon::deniedRights(isForRecipients ? recipientPermission(permissions) : permissions);
    putPassword(sourceSecurity_.ownerPassword, security.getOwnerPwd(), security.getOwnerPwdLen());
    putPassword(sourceSecurity_.userPassword, security.getUserPwd(), security.getUserPwdLen());
    sourceSecurity_.keyLength = security.getSourceKeyLength();
    sourceSecurity_.flag = security.getMetaDataflag();
    sourceSecurity_.method = security.getSourceEncryptMode();
    sourceSecurity_.mode = isForRecipients ? B_EncryptionTD::RECIPIENTS : B_EncryptionTD::PASSWORDS;
}

bool CPDFAcroformEdit::GetEncryptionTD(B_EncryptionTD& encryption) const {
    encryption = sourceSecurity_;
    return true;
}

bool CPDFAcroformEdit::SetEncryptionTD(const B_EncryptionTD& encryption) {
    PDFEncrypt& security = *document_->getEncrypt();
    security.clearOutputRequest();
    const auto method = static_cast<B_EncryptType>(encryption.method);

    if (encryption.mode == B_EncryptionTD::RECIPIENTS) {
        std::vector<PDFEncrypt::B_PKIProperty> recipients;
        for (int index = 0; encryption.recipients && index < encryption.recipientCount; ++index) {
            const B_RecipientTD& recipient = encryption.recipients[index];
            recipients.push_back(
                {recipient.certificate, recipientPermission(1 + PdfCommon::allowedBits(recipient.denied))});
        }
        security.setFilterType(FILTER_PUBLIC_KEY);
        security.setRevision(4);
        security.setKeyLength(128);
        security.setEncryptMode(method);
        return security.setPKIEnkey(recipients.data(), static_cast<int>(recipients.size()));
    }

    const unsigned ownerLength = passwordLength(encryption.ownerPassword);
    const unsigned userLength = passwordLength(encryption.userPassword);
    if (ownerLength + userLength == 0 && encryption.denied == PdfCommon::DeniedRights()) {
        security.setNoneEncrypt();
        return true;
    }
    security.setFilterType(FILTER_STANDARD);
    // An empty owner password would open the document to everybody; without one the user password counts.
    if (userLength > 0) {
        security.setUserPwd(encryption.userPassword, userLength);
    }
    if (ownerLength > 0) {
        security.setOwnerPwd(encryption.ownerPassword, ownerLength);
    }
    security.setKeyLength(encryption.keyLength);
    security.setRevision(encryption.keyLength == 128 ? 3 : 2);
    security.setEncryptMode(method);
    security.setPermission(PdfCommon::permissionWord(encryption.denied));
    return true;
}

}  // namespace PDF_Acroform
