#include "operations/signing/outputSecurity.h"

#include <tuple>

#include "operations/certificates/certRecords.h"
#include "operations/documentFrame.h"
#include "operations/settings/fileInfoRecord.h"
#include "operations/settings/outputSettings.h"
#include "operations/settings/settingsRecords.h"
#include "pdfbase/security/pdfEncrypt.h"

namespace QMPlexaCP {

namespace {

// When only zeros follow the first zero, they are the rest of a larger buffer, and no part of the password.
std::string withoutPadding(std::string_view password) {
    const std::size_t end = password.find('\0');
    return std::string(
        password.find_first_not_of('\0', end) == std::string_view::npos ? password.substr(0, end) : password);
}

}  // namespace

bool hasProtection(const SharedDocument& document, const QmFileInfo& settings) {
    QmFileInfo found;
    describe(document, found);
    const auto protectionIn = [](const QmFileInfo& info) {
        const qm_Pdfinfo& record = *info.getPdfInfo();
        return std::tuple(record.haveOwnerPassword, record.haveUserPassword, record.userPassword.text,
                          record.docPrint, record.docEdit, record.copyPermission, record.accessPermission);
    };
    return protectionIn(found) == protectionIn(settings);
}

PdfCommon::Protection protectionFor(const QmFileInfo& settings, const PDF_Base::OpenedDocument& source,
                                    const QmCertInfos* recipients) {
    using PdfCommon::PdfVersion;
    const auto asked = static_cast<PdfVersion>(settings.getPdfVersion());
    const PdfVersion version = asked == PdfVersion::UNKNOWN ? source.version() : asked;
    PdfCommon::Protection protection;
    protection.method = version >= PdfVersion::V1_0 && version <= PdfVersion::V1_5 ? PdfCommon::METHOD_RC4
                                                                                   : PdfCommon::METHOD_AES;
    if (!recipients) {
        PdfCommon::EncryptOptionTD option;
        fileInfoToEncryptOption(option, settings, source.document());
        protection.userPassword = withoutPadding(option.userPassword.text());
        protection.ownerPassword = withoutPadding(option.ownerPassword.text());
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
