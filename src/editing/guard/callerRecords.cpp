#include "editing/guard/callerRecords.h"

#include <cstring>
#include <string_view>

#include "pdfbase/security/pdfEncrypt.h"
#include "platform/hexText.h"

namespace PLEXO_ENCRYPT {

using PdfCommon::EncryptionTD;
using PdfCommon::EncryptOptionTD;

PDF_Base::DocumentKey keyOf(const unsigned char* password, unsigned length) {
    const auto* const text = reinterpret_cast<const char*>(password);
    const std::size_t known = text && length == 0 ? strnlen(text, PdfCommon::PassWordTD::limit) : length;
    return {.password = text ? std::string(text, known) : std::string()};
}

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

PdfCommon::ScreenInfoTD screenInfoOf(const PDF_Base::OpenedDocument& source, std::int32_t page) {
    PDF_Base::PDFDocument& document = source.document();
    const auto method = document.isEncrypted()
                            ? static_cast<std::int32_t>(document.getEncrypt()->getSourceEncryptMode())
                            : PdfCommon::METHOD_NONE;
    return {page, source.passwordState(), method, document.isLinearized()};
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
    security.permissions = encrypt.grantedRights();
    security.keyLength = encrypt.getSourceKeyLength();
    security.revision = encrypt.getRivision();
    security.encryptMetadata = encrypt.getMetaDataflag();
    security.method = encrypt.getSourceEncryptMode();
    return security;
}

EncryptionTD encryptionOf(const EncryptOptionTD& security) {
    return {PdfCommon::deniedRights(security.permissions), security.userPassword, security.ownerPassword,
            security.keyLength, security.encryptMetadata > 0};
}

EncryptOptionTD requestFor(const EncryptionTD& encryption) {
    EncryptOptionTD request;
    request.ownerPassword = encryption.ownerPassword;
    request.userPassword = encryption.userPassword;
    request.permissions = PdfCommon::permissionWord(encryption.denied);
    request.keyLength = encryption.keyLength;
    request.revision = encryption.keyLength == 128 ? 3 : 2;
    request.encryptMetadata = encryption.encryptMetadata;
    return request;
}

PdfCommon::Protection protectionFor(const EncryptOptionTD& request, bool arePermissionsReady) {
    PdfCommon::Protection protection;
    protection.method =
        request.method == PdfCommon::METHOD_AES ? PdfCommon::METHOD_AES : PdfCommon::METHOD_RC4;
    protection.encryptsMetadata = request.encryptMetadata != 0;
    if (request.forRecipients == 1) {
        const int count = request.recipients ? request.recipientCount : 0;
        protection.recipients.emplace(request.recipients, request.recipients + count);
        return protection;
    }
    protection.userPassword = request.userPassword.text();
    protection.ownerPassword = request.ownerPassword.text();
    const int revision = request.revision == 0 ? 2 : request.revision;
    protection.denied = PdfCommon::deniedRights(
        arePermissionsReady ? request.permissions : PdfCommon::permissionWord(request.permissions, revision));
    return protection;
}

bool keepPasswords(EncryptOptionTD& request, PDF_Base::PDFDocument& document) {
    if (!document.isEncrypted()) {
        return true;
    }
    const EncryptOptionTD source = securityOf(document);
    const int kept = request.sourcePasswords;
    const bool keepsOwners = kept == PdfCommon::KEEP_OWNER_PASSWORD || kept == PdfCommon::KEEP_BOTH_PASSWORDS;
    const bool keepsUsers = kept == PdfCommon::KEEP_USER_PASSWORD || kept == PdfCommon::KEEP_BOTH_PASSWORDS;
    // Without this check, the output would open without any key.
    const bool hasNoPasswords = document.getEncrypt()->GetPKIKeyState();
    if ((keepsOwners || keepsUsers) && hasNoPasswords && request.forRecipients != 1) {
        return false;
    }
    if (keepsOwners) {
        const auto state = document.getEncrypt()->GetPassWordState();
        if (state == PdfCommon::PASSWORD_USER || state == PdfCommon::PASSWORD_WRONG_NO_USER) {
            return false;
        }
        // A password that is both the user's and the owner's is only recorded as the user's.
        request.ownerPassword =
            state == PdfCommon::PASSWORD_USER_AND_OWNER ? source.userPassword : source.ownerPassword;
    }
    if (keepsUsers) {
        request.userPassword = source.userPassword;
    }
    return true;
}

bool asksToKeepPasswords(const EncryptOptionTD& request, PDF_Base::PDFDocument& document) {
    return request.forRecipients != 1 && request.sourcePasswords >= PdfCommon::KEEP_OWNER_PASSWORD &&
           request.sourcePasswords <= PdfCommon::KEEP_BOTH_PASSWORDS && document.isEncrypted();
}

std::optional<PdfCommon::Protection> protectionForRewriting(const EncryptOptionTD& request,
                                                            PDF_Base::PDFDocument& document,
                                                            bool arePermissionsReady) {
    EncryptOptionTD wanted = request;
    if (asksToKeepPasswords(request, document)) {
        if (!keepPasswords(wanted, document)) {
            return std::nullopt;
        }
        EncryptOptionTD kept = securityOf(document);
        kept.ownerPassword = wanted.ownerPassword;
        kept.userPassword = wanted.userPassword;
        wanted = kept;
    }
    return protectionFor(wanted, arePermissionsReady);
}

std::optional<std::string> baseUriOf(const PdfCommon::URIEntry& entry) {
    if (!entry.uriText || entry.uriLength <= 0 || (entry.uriIsHex != 0 && entry.uriIsHex != 1)) {
        return std::nullopt;
    }
    std::string text(entry.uriText, static_cast<std::size_t>(entry.uriLength));
    if (entry.uriIsHex == 0) {
        return text;
    }
    text += text.size() % 2 == 0 ? "" : "0";
    const auto bytes = quillmark::bytesOfHex(text);
    return bytes ? std::optional(std::string(bytes->begin(), bytes->end())) : std::nullopt;
}

bool setPreamble(PDF_Base::OutputRequest& request, const std::string& bytes) {
    const bool isUsable = !bytes.empty() && PDF_Base::canPrecedeHeader(bytes);
    if (isUsable) {
        request.preamble = bytes;
    }
    return isUsable;
}

bool saysAnything(const PdfCommon::ViewPreference& preference) {
    const auto& [toolbar, menubar, window, fits, centres, title, rightToLeft, mode] = preference;
    return toolbar || menubar || window || fits || centres || title || rightToLeft ||
           (mode >= 0 && mode <= 4);
}

}  // namespace PLEXO_ENCRYPT
