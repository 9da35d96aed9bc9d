#include "signmodule/pipeline/outputProtection.h"

#include "operations/certificates/windowsStore.h"
#include "operations/values/editRights.h"
#include "pdfbase/security/passwordBytes.h"
#include "platform/paths.h"
#include "signmodule/inspect/certificateChain.h"
#include "signmodule/records/textConversion.h"

namespace PdfDigSigSub {

using namespace QMPlexaCP;

namespace {

constexpr int everything = ~0;

DOC_PRINT_TYPE printFor(int permissions) {
    if (!(permissions & WYN_PERMIT_PRINT)) {
        return PRINT_NONE;
    }
    return permissions & WYN_PERMIT_PRINT_HIGH_QUALITY ? PRINT_ALL : PRINT_LOW_RESOLUTION;
}

// `Target` is a document's settings or a recipient.
template <typename Target>
void permit(Target& target, int permissions) {
    target.setDocPrint(printFor(permissions));
    target.setDocEdit(editTypeWithin(permissions));
    target.setCopyPermission(permissions & WYN_PERMIT_COPY);
    target.setAccessPermission(permissions & WYN_PERMIT_ACCESSIBILITY);
}

bool loadCertificateFile(QmCertInfo& certificate, const WynWString& path) {
    const auto file = quillmark::pathFromUtf16(viewOf(path));
    return file && !file->empty() && certificate.inputCertFile(file->c_str(), true);
}

// Looks for the certificate among the user's own ones, then in the address book.
QmCertInfo findInStores(const WynWString& fingerPrint) {
    const std::string hash = narrowOf(fingerPrint);
    const QmWindowsStore stores;
    QmCertInfo certificate;
    if (!hash.empty()) {
        certificate = stores.selectCertByHash(hash, STORE_PERSONAL);
        if (!certificate.getHasCetificate()) {
            certificate = stores.selectCertByHash(hash, STORE_ADDRESS_BOOK);
        }
    }
    return certificate;
}

void addRecipient(OutputProtection& protection, const WynEncryptionCert& recipient) {
    const auto refuse = [&](WynErrCode code, const char* reason) {
        const auto path = quillmark::pathFromUtf16(viewOf(recipient.certDefine.filePath));
        protection.failure = code;
        protection.reason =
            reason + (path && !path->empty() ? *path : narrowOf(recipient.certDefine.fingerPrint));
    };
    QmCertInfo certificate;
    if (!loadCertificateFile(certificate, recipient.certDefine.filePath)) {
        certificate = findInStores(recipient.certDefine.fingerPrint);
        if (!certificate.getHasCetificate()) {
            refuse(WYN_ERROR_NO_SIGN_CERTIFICATE, "The certificate of a recipient can't be found or read: ");
            return;
        }
        if (certificate.getHasPrivateKey() && !protection.key.getHasCetificate()) {
            protection.key = certificate;
        }
    }
    if (!isInDate(certificate)) {
        refuse(WYN_ERROR_INVALID_SIGN_CERTIFICATE, "The certificate of a recipient is out of date: ");
    }
    permit(certificate, recipient.uapUse ? recipient.userAccessPermissions : everything);
    protection.recipients.add(certificate);
}

// Sets the passwords as bytes, because a password that is set as a text can't contain most Japanese
// characters.
void setPasswords(QmFileInfo& settings, const char* user, const char* owner) {
    const auto set = [&settings](auto setter, const char* password) {
        const std::string bytes = PDF_Base::passwordBytes(password);
        (settings.*setter)(reinterpret_cast<const unsigned char*>(bytes.data()),
                           static_cast<int>(bytes.size()));
    };
    set(&QmFileInfo::setBinaryUserPassword, user);
    set(&QmFileInfo::setBinaryOwnerPassword, owner);
}

void protectWithPasswords(OutputProtection& protection, const char* user, const char* owner,
                          int permissions) {
    const bool hasUser = *user != '\0';
    const bool hasOwner = *owner != '\0';
    protection.userPassword = user;
    protection.ownerPassword = owner;
    protection.isForOwner = hasOwner;
    QmFileInfo& settings = protection.settings;
    settings.setHaveUserPassword(hasUser);
    settings.setHaveOwnerPassword(hasOwner);
    setPasswords(settings, user, owner);
    permit(settings, hasOwner ? permissions : everything);
    // Without a password there is no protection, and no error either. Callers rely on it.
    settings.setEncryption(hasUser || hasOwner);
}

}  // namespace

OutputProtection::OutputProtection(const WynOutputInfo& info) : isForCertificates(info.encryptionType == 2) {
    settings.setWebOptimize(info.linearizeFlags & 1);
    settings.setEncryption(isForCertificates);  // setEncryption(false) keeps the protection of the input
    // Protection for older versions is weak. Documents of later versions keep theirs.
    settings.setPdfVersion(VERSION_1_6);
    if (isForCertificates) {
        for (int index = 0; index < info.getCertsNum(); ++index) {
            if (const WynEncryptionCert* const recipient = info.getCerts(index)) {
                addRecipient(*this, *recipient);
            }
        }
        if (recipients.empty() && failure == WYN_SUCCESS) {
            failure = WYN_ERROR_NO_SIGN_CERTIFICATE;
        }
    } else if (info.encryptionType == 1) {
        protectWithPasswords(*this, info.userPassword, info.ownerPassword, info.userAccessFlag);
    } else if (info.encryptionType != 0) {  // without an error, the document would be left unprotected
        failure = WYN_ERROR_ARGUMENTS_MISMATCH;
        reason = "The kind of protection isn't known: " + std::to_string(info.encryptionType);
    }
}

void OutputProtection::useOnePassword() {
    protectWithPasswords(*this, password(), "", everything);
}

}  // namespace PdfDigSigSub
