#include "editing/guard/outputSettings.h"

#include <memory>
#include <string_view>

#include "pdfbase/document/document.h"
#include "pdfbase/security/pdfEncrypt.h"

namespace PLEXO_ENCRYPT {

using PdfCommon::EncryptOptionTD;

namespace {

constexpr std::int32_t allRights = -4;

PdfCommon::DateDic orDefault(const PdfCommon::DateDic& date) {
    const bool isEmpty = date.year == 0 && date.month == 0 && date.day == 0 && date.hour == 0 &&
                         date.minute == 0 && date.second == 0;
    return isEmpty ? PdfCommon::DateDic() : date;
}

bool isProtected(const EncryptOptionTD& security) {
    return security.forRecipients == 1 || !security.userPassword.text().empty() ||
           !security.ownerPassword.text().empty() || security.permissions != allRights;
}

}  // namespace

PdfCommon::SFileInfo summaryOf(PDF_Base::PDFDocument& document) {
    const PDF_Base::PDFEncrypt& encrypt = *document.getEncrypt();
    PdfCommon::SFileInfo summary;
    summary.pageCount = document.getPageNum();
    summary.permissions = encrypt.getAllowFlag();
    summary.hasOwnerPassword = document.isEncrypted() && encrypt.hasOwnerPwd();
    summary.hasUserPassword = document.isEncrypted() && encrypt.hasUserPwd();
    const std::string_view version = document.getVersion();  // "%PDF-1.4"
    version.substr(version.empty() ? 0 : 1).copy(summary.version, sizeof summary.version - 1);
    return summary;
}

EncryptOptionTD securityOf(PDF_Base::PDFDocument& document) {
    EncryptOptionTD security;
    if (!document.isEncrypted()) {
        security.permissions = -1;
        security.keyLength = 0;
        security.revision = 0;
        security.encryptMetadata = 1;
        security.method = PdfCommon::METHOD_NONE;
        return security;
    }
    const PDF_Base::PDFEncrypt& encrypt = *document.getEncrypt();
    security.ownerPassword.assign({encrypt.getOwnerPwd(), encrypt.getOwnerPwdLen()});
    security.userPassword.assign({encrypt.getUserPwd(), encrypt.getUserPwdLen()});
    security.permissions = encrypt.getAllowFlag();
    security.keyLength = encrypt.getSourceKeyLength();
    security.revision = encrypt.getRivision();
    security.encryptMetadata = encrypt.getMetaDataflag();
    security.method = encrypt.getSourceEncryptMode();
    return security;
}

EncryptOptionTD requestFor(const PdfCommon::EncryptionTD& encryption) {
    EncryptOptionTD request;
    request.ownerPassword = encryption.ownerPassword;
    request.userPassword = encryption.userPassword;
    request.permissions = PdfCommon::permissionWord(encryption.denied);
    request.keyLength = encryption.keyLength;
    request.revision = encryption.keyLength == 128 ? 3 : 2;
    request.encryptMetadata = encryption.encryptMetadata;
    return request;
}

bool completeRequest(EncryptOptionTD& request, bool arePermissionsReady) {
    request.revision = request.revision == 0 ? 2 : request.revision;
    request.keyLength = request.revision == 2 || request.keyLength == 0 ? 40 : request.keyLength;
    if (request.method != PdfCommon::METHOD_RC4 && request.method != PdfCommon::METHOD_AES) {
        request.method = PdfCommon::METHOD_RC4;
    }
    if (!arePermissionsReady && request.forRecipients != 1) {
        request.permissions = PdfCommon::permissionWord(request.permissions, request.revision);
    }
    if (request.sourcePasswords < PdfCommon::KEEP_NO_PASSWORD ||
        request.sourcePasswords > PdfCommon::KEEP_BOTH_PASSWORDS) {
        request.sourcePasswords = PdfCommon::KEEP_NO_PASSWORD;
    }

    const PdfCommon::PassWordTD user = request.userPassword;
    const PdfCommon::PassWordTD owner = request.ownerPassword;
    request.userPassword.assign(user.text());
    request.ownerPassword.assign(owner.text() == user.text() ? std::string_view() : owner.text());
    return isProtected(request);
}

void applySecurity(PDF_Base::PDFDocument& document, const EncryptOptionTD& security) {
    PDF_Base::PDFEncrypt& encrypt = *document.getEncrypt();
    encrypt.clearOutputRequest();
    if (!isProtected(security)) {
        if (document.isEncrypted()) {
            encrypt.setNoneEncrypt();
        }
        return;
    }
    if (security.forRecipients == 1) {
        encrypt.setFilterType(PDF_Base::FILTER_PUBLIC_KEY);
        encrypt.setKeyLength(128);
        encrypt.setRevision(4);
        encrypt.setMetaDataflag(security.encryptMetadata != 0);
        encrypt.setEncryptMode(static_cast<PDF_Base::B_EncryptType>(security.method));
        encrypt.setPKIEnkey(security.recipients, security.recipientCount);
        return;
    }
    encrypt.setFilterType(PDF_Base::FILTER_STANDARD);
    const std::string_view user = security.userPassword.text();
    if (!user.empty()) {
        encrypt.setUserPwd(security.userPassword.bytes, static_cast<unsigned>(user.size()));
    }
    const std::string_view owner = security.ownerPassword.text();
    if (!owner.empty()) {
        encrypt.setOwnerPwd(security.ownerPassword.bytes, static_cast<unsigned>(owner.size()));
    }
    encrypt.setKeyLength(security.keyLength);
    encrypt.setRevision(security.revision);
    encrypt.setMetaDataflag(security.encryptMetadata != 0);
    encrypt.setEncryptMode(static_cast<PDF_Base::B_EncryptType>(security.method));
    encrypt.setPermission(security.permissions);
}

void applyInformation(PDF_Base::PDFDocument& document, const PdfCommon::PdfInfoDic& information) {
    const auto adjusted = std::make_unique<PdfCommon::PdfInfoDic>(information);  // too large for the stack
    adjusted->creationDate = orDefault(information.creationDate);
    adjusted->modDate = orDefault(information.modDate);
    document.setinfoDic(*adjusted);
}

}  // namespace PLEXO_ENCRYPT
