#include "operations/signing/outputSecurity.h"

#include "operations/certificates/certRecords.h"
#include "operations/documentFrame.h"
#include "operations/settings/fileInfo.h"
#include "operations/settings/settingsRecords.h"
#include "pdfbase/security/pdfEncrypt.h"

namespace QMPlexaCP {

PdfCommon::Protection protectionFor(const QmFileInfo& settings, PdfCommon::PdfVersion source,
                                    const QmCertInfos* recipients) {
    using PdfCommon::PdfVersion;
    const auto asked = static_cast<PdfVersion>(settings.getPdfVersion());
    const PdfVersion version = asked == PdfVersion::UNKNOWN ? source : asked;
    PdfCommon::Protection protection;
    protection.method = version >= PdfVersion::V1_0 && version <= PdfVersion::V1_5 ? PdfCommon::METHOD_RC4
                                                                                   : PdfCommon::METHOD_AES;
    if (!recipients) {
        PdfCommon::EncryptOptionTD option;
        fileInfoToEncryptOption(option, settings);
        // Passwords end at the first zero byte, because nobody can type a zero byte.
        protection.userPassword = reinterpret_cast<const char*>(option.userPassword.bytes);
        protection.ownerPassword = reinterpret_cast<const char*>(option.ownerPassword.bytes);
        filePermissionFlags(protection.denied, settings);
        return protection;
    }
    protection.recipients.emplace();
    for (int index = 0; index < recipients->size(); ++index) {
        const QmCertInfo& recipient = (*recipients)[index];
        if (!recipient.isValid(false, nullptr, nullptr, nullptr, nullptr, nullptr, 0, 0)) {
            throwError(QM_ERROR_CERTIFICATE);
        }
        PdfCommon::DeniedRights denied;
        certPermissionFlags(denied, recipient);
        protection.recipients->push_back({recipient.getCertInfo()->certificate.getX509(),
                                          PDF_Base::recipientPermission(1 + PdfCommon::allowedBits(denied))});
    }
    return protection;
}

}  // namespace QMPlexaCP
