#include "operations/signing/outputSecurity.h"

#include <algorithm>

#include "operations/certificates/certRecords.h"
#include "operations/documentFrame.h"
#include "operations/settings/fileInfo.h"
#include "operations/settings/settingsRecords.h"

namespace QMPlexaCP {

using PDF_Base::B_EncryptionTD;

namespace {

B_EncryptionTD securityFor(const QmFileInfo& settings, int sourceVersion, B_EncryptionTD::Mode mode) {
    int version = settings.getPdfVersion();  // 1 for PDF 1.0 to 8
    if (version == 0 && sourceVersion >= 100 && sourceVersion <= 107) {
        version = sourceVersion - 99;
    }
    B_EncryptionTD security;
    security.mode = mode;
    security.flag = false;
    security.keyLength = version >= 1 && version <= 4 ? 40 : 128;
    security.method = version >= 1 && version <= 6 ? 1 : 2;  // AES from PDF 1.6 on
    filePermissionFlags(security.denied, settings);
    return security;
}

}  // namespace

B_EncryptionTD passwordSecurity(const QmFileInfo& settings, int sourceVersion) {
    B_EncryptionTD security = securityFor(settings, sourceVersion, B_EncryptionTD::PASSWORDS);
    PdfCommon::EncryptOptionTD option;
    fileInfoToEncryptOption(option, settings);
    const auto copy = [](unsigned char(&target)[33], const PdfCommon::PassWordTD& password) {
        std::ranges::copy(password.text(), target);
    };
    copy(security.ownerPassword, option.ownerPassword);
    copy(security.userPassword, option.userPassword);
    return security;
}

B_EncryptionTD recipientSecurity(const QmFileInfo& settings, int sourceVersion,
                                 const QmCertInfos& certificates,
                                 std::vector<PDF_Base::B_RecipientTD>& recipients) {
    recipients.clear();
    for (int index = 0; index < certificates.size(); ++index) {
        const QmCertInfo& certificate = certificates[index];
        if (!certificate.isValid(false, nullptr, nullptr, nullptr, nullptr, nullptr, 0, 0)) {
            throwError(QM_ERROR_CERTIFICATE);
        }
        PDF_Base::B_RecipientTD& recipient = recipients.emplace_back();
        recipient.certificate = certificate.getCertInfo()->certificate.getX509();
        certPermissionFlags(recipient.denied, certificate);
    }
    B_EncryptionTD security = securityFor(settings, sourceVersion, B_EncryptionTD::RECIPIENTS);
    security.recipients = recipients.data();
    security.recipientCount = static_cast<std::int32_t>(recipients.size());
    return security;
}

}  // namespace QMPlexaCP
