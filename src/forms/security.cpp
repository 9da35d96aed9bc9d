// Translates between B_EncryptionTD, which callers use, and the records of the document library.

#include <algorithm>
#include <cstring>
#include <utility>

#include "forms/acroformEdit.h"
#include "pdfbase/security/pdfEncrypt.h"

namespace PDF_Acroform {

using namespace PDF_Base;

namespace {

void putPassword(unsigned char (&field)[33], const char* bytes, unsigned length) {
    std::copy_n(bytes, std::min<std::size_t>(length, PdfCommon::PassWordTD::limit), field);
}

std::string passwordIn(const unsigned char (&field)[33]) {
    const auto* const text = reinterpret_cast<const char*>(field);
    return {text, strnlen(text, PdfCommon::PassWordTD::limit)};
}

}  // namespace

bool CPDFAcroformEdit::GetEncryptionTD(B_EncryptionTD& encryption) const {
    encryption = {};
    if (!document_->isEncrypted()) {
        return true;
    }
    const PDFEncrypt& security = *document_->getEncrypt();
    encryption.denied = opened_->deniedRights();
    putPassword(encryption.ownerPassword, security.getOwnerPwd(), security.getOwnerPwdLen());
    putPassword(encryption.userPassword, security.getUserPwd(), security.getUserPwdLen());
    encryption.keyLength = security.getSourceKeyLength();
    encryption.flag = security.getMetaDataflag();
    encryption.method = security.getSourceEncryptMode();
    encryption.mode = security.getFilterType() == FILTER_PUBLIC_KEY ? B_EncryptionTD::RECIPIENTS
                                                                    : B_EncryptionTD::PASSWORDS;
    return true;
}

bool CPDFAcroformEdit::SetEncryptionTD(const B_EncryptionTD& encryption) {
    PdfCommon::Protection protection{.method = static_cast<PdfCommon::EncryptionMethod>(encryption.method)};
    if (encryption.mode == B_EncryptionTD::RECIPIENTS) {
        std::vector<PdfCommon::Recipient> recipients;
        for (int index = 0; encryption.recipients && index < encryption.recipientCount; ++index) {
            const B_RecipientTD& recipient = encryption.recipients[index];
            recipients.push_back(
                {recipient.certificate, recipientPermission(1 + PdfCommon::allowedBits(recipient.denied))});
        }
        if (recipients.empty()) {
            return false;
        }
        protection.recipients = std::move(recipients);
    } else {
        protection.userPassword = passwordIn(encryption.userPassword);
        protection.ownerPassword = passwordIn(encryption.ownerPassword);
        protection.denied = encryption.denied;
    }
    protect(std::move(protection));
    return true;
}

}  // namespace PDF_Acroform
