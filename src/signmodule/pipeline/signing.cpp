// A job is a row of steps. The first step that fails ends the job, and its code is the result. So the order
// of the steps is part of the interface. Nothing is written before the last step.

#include "signmodule/pipeline/signing.h"

#include <algorithm>
#include <chrono>
#include <optional>
#include <tuple>

#include "digsign/trust/certificateEffort.h"
#include "operations/certificates/windowsStore.h"
#include "operations/signing/signatureCertificates.h"
#include "operations/toolkit.h"
#include "pdfbase/document/openedDocument.h"
#include "pdfbase/signature/byteRange.h"
#include "signmodule/inspect/certificateChain.h"
#include "signmodule/inspect/openedPdf.h"
#include "signmodule/pipeline/imageStamp.h"
#include "signmodule/pipeline/outputProtection.h"
#include "signmodule/pipeline/signatureDescription.h"
#include "signmodule/records/textConversion.h"

namespace PdfDigSigSub::signing {

using namespace QMPlexaCP;

namespace {

constexpr const char* keptProtection = "The document is signed: its protection can't change any more.";
constexpr const char* needsBothPasswords =
    "The document has a password for opening and another one for its owner: signing it takes both.";
constexpr const char* isProtected =
    "The document is protected already: a new password takes that of its owner.";

// Whether `password` is the user's password of the document.
bool isUserPassword(std::istream& input, const char* password) {
    input.clear();
    const PDF_Base::OpenedDocument opened(input, {.password = password}, PDF_Base::OpenedFor::UPDATING, 0);
    return opened.passwordState() == PdfCommon::PASSWORD_USER ||
           opened.passwordState() == PdfCommon::PASSWORD_USER_AND_OWNER;
}

class Signing {
public:
    explicit Signing(const Job& job) : job_(job), protection_(job.outputInfo) {}

    WynErrCode run();
    // Why the job failed.
    std::string reason() const { return reason_; }
    // The warnings after a success.
    std::string warning();
    // What the reason, or the last of the warnings, is about. Ask for the warnings first.
    Topic topic() const { return topic_; }

private:
    void chooseFields();
    WynErrCode checkProtection();
    WynErrCode useExistingField();
    WynErrCode checkImage();
    WynErrCode openInput();
    WynErrCode createFields();
    WynErrCode write();

    bool mayEdit(DOC_EDIT_TYPE edit);
    void open();
    bool mayProtect();
    bool mayChangeInput();
    bool putImageOnPage();
    WynErrCode createField(const WynSigField& field);
    WynErrCode writeUnsigned();
    WynErrCode writeSigned();
    WynErrCode checkSigner(QmDigsignInfo& signature);
    bool isStamperRevoked() const;

    // A signature that can't be read counts, too.
    bool isSigned() { return toolkit_.getMaxVer() > 0 || toolkit_.hasUnreadableSignature(); }
    bool hasFieldToSign() const { return fieldToSign_ && !fieldToSign_->empty(); }
    bool signsSomething() const { return job_.signInfo && hasFieldToSign() && job_.signInfo->signType != 0; }
    bool wantsSignature() const { return job_.signInfo && job_.certInfo && job_.signInfo->signType != 0; }

    const Job& job_;
    bool isOpen_ = false;
    OutputProtection protection_;
    int fieldCount_ = 0;
    const WynSigField* fields_ = nullptr;
    const WynWString* fieldToSign_ = nullptr;
    bool signsExistingField_ = false;
    bool hasImage_ = false;
    bool isInputProtected_ = false;  // in the way that the settings ask for
    bool keepsOtherProtection_ = false;
    bool lacksSigner_ = false;
    bool lacksAuthority_ = false;
    std::string reason_;
    Topic topic_ = Topic::OTHER;
    QmToolkit toolkit_;
};

WynErrCode Signing::run() {
    chooseFields();
    for (const auto step : {&Signing::checkProtection, &Signing::useExistingField, &Signing::checkImage,
                            &Signing::openInput, &Signing::createFields, &Signing::write}) {
        if (const WynErrCode failure = (this->*step)(); failure != WYN_SUCCESS) {
            return failure;
        }
    }
    return WYN_SUCCESS;
}

void Signing::chooseFields() {
    fieldCount_ = job_.fieldCount;
    fields_ = job_.fields;
    if (fieldCount_ < 1 && job_.signInfo && !job_.signInfo->sigField.name.empty()) {
        fieldCount_ = 1;
        fields_ = &job_.signInfo->sigField;
    }
    if (job_.fieldName && !job_.fieldName->empty()) {
        fieldToSign_ = job_.fieldName;
    } else if (fieldCount_ == 1 && fields_) {
        fieldToSign_ = &fields_[0].name;
    }
    signsExistingField_ = fieldCount_ < 1 && hasFieldToSign();
}

WynErrCode Signing::checkProtection() {
    reason_ = protection_.reason;
    return protection_.failure;
}

// A dummy signature may go into an existing field, even when `signInfo` describes a new one. Failures are
// ignored here, because the next steps meet them again and report them.
WynErrCode Signing::useExistingField() {
    if (!job_.useExistingField || fields_ != &job_.signInfo->sigField || !job_.fieldName ||
        job_.fieldName->empty()) {
        return WYN_SUCCESS;
    }
    try {
        QmDigsignInfo field;
        open();
        if (toolkit_.getDigsign(field, job_.fieldName->c_str()) && !field.getHasSigDict()) {
            fieldCount_ = 0;
            fields_ = nullptr;
            signsExistingField_ = true;
        }
    } catch (...) {
        passOnLackOfMemory();
    }
    return WYN_SUCCESS;
}

WynErrCode Signing::checkImage() {
    constexpr int imageOnPage = 2, imageFile = 3;
    hasImage_ = signsSomething() && fieldCount_ > 0 && job_.signInfo->appearanceType == imageOnPage;
    if (!hasImage_) {
        return WYN_SUCCESS;
    }
    if (!job_.certInfo) {
        return WYN_ERROR_NO_CERT_INFO;
    }
    if (job_.certInfo->graphicType != imageFile || job_.certInfo->filePath.empty()) {
        return WYN_ERROR_APPEARANCE_FILE;
    }
    return fields_ ? WYN_SUCCESS : WYN_ERROR_NO_FIELDS;
}

// Opens the document for the first step that needs it.
void Signing::open() {
    if (!isOpen_) {
        toolkit_.inputDigsign(job_.input, protection_.password(), protection_.key);
        isOpen_ = true;
    }
}

WynErrCode Signing::openInput() {
    try {
        open();
        if (!mayChangeInput()) {
            return WYN_ERROR_SIGN_INPUT;
        }
        if (hasImage_ && !putImageOnPage()) {
            return WYN_ERROR_APPEARANCE;
        }
        return mayEdit(toolkit_.getCertDocEdit()) ? WYN_SUCCESS : WYN_ERROR_SIGN_INPUT;
    } catch (const QmToolException& error) {
        passOnLackOfMemory();
        // The password for readers may be the present one, and that for the owner a new one.
        const bool isForReaders = error.getErrorCode() == QM_ERROR_DECRYPT_KEY && protection_.isForOwner &&
                                  *protection_.userPassword != '\0' &&
                                  isUserPassword(job_.input, protection_.userPassword);
        reason_ = isForReaders ? isProtected : openingObstacle(job_.input, error);
        topic_ = topicOf(error);
        return WYN_ERROR_SIGN_INPUT;
    }
}

bool Signing::mayEdit(DOC_EDIT_TYPE edit) {
    const char* const closed = "The document's permissions forbid the change.";
    switch (edit) {
        case EDIT_NONE:
        case EDIT_ASSEMBLE:
            reason_ = closed;
            return false;
        case EDIT_FILL_IN:
        case EDIT_FILL_IN_AND_ANNOTATE:
            if (!signsExistingField_) {
                reason_ = fieldCount_ < 1 ? closed
                                          : "The document's permissions forbid new fields. An empty one that "
                                            "is there can be signed.";
            }
            return signsExistingField_;
        default:
            return true;
    }
}

bool Signing::mayChangeInput() {
    QmFileInfo document;
    toolkit_.getDigsignFileInfo(document);
    const bool hasUser = document.getHaveUserPassword(), hasOwner = document.getHaveOwnerPassword();
    isInputProtected_ = document.getEncryptType() != ENCRYPT_TYPE_NONE &&
                        !(protection_.isForCertificates && (hasUser || hasOwner));
    const auto refuse = [this](const char* reason, Topic topic = Topic::OTHER) {
        reason_ = reason;
        topic_ = topic;
        return false;
    };
    if (protection_.isForCertificates && protection_.key.getHasCetificate() && !hasUser && !hasOwner) {
        return true;
    }
    if (*protection_.password() == '\0') {
        return mayEdit(document.getDocEdit());
    }
    if (hasOwner && !protection_.isForOwner) {
        return hasUser ? refuse(needsBothPasswords, Topic::BOTH_PASSWORDS) : refuse(isProtected);
    }
    if (hasOwner && !document.getHaveOpenOwnerPassword()) {
        return refuse("The password isn't that of the document's owner.");
    }
    const bool lacksUser = *protection_.userPassword == '\0' && !job_.removesUserPassword;
    if (hasUser && !hasOwner) {  // one password opened the document for its users and its owner
        if (lacksUser || std::string_view(protection_.userPassword) == protection_.ownerPassword) {
            protection_.useOnePassword();
        }
        return true;
    }
    if (hasUser && lacksUser && !isSigned()) {  // otherwise everybody could open the output
        return refuse(needsBothPasswords, Topic::BOTH_PASSWORDS);
    }
    return hasOwner || mayEdit(document.getDocEdit());
}

// Draws the picture on the page itself. A signed document is refused, because its signers haven't seen the
// picture.
bool Signing::putImageOnPage() {
    if (isSigned()) {
        reason_ = "The document is signed: a picture can only go into the signature's field.";
        return false;
    }
    const WynSigField* const end = fields_ + fieldCount_;
    const WynSigField* const named = std::find_if(fields_, end, [this](const WynSigField& field) {
        return viewOf(field.name) == viewOf(*fieldToSign_);
    });
    return stampImage(toolkit_, named == end ? *fields_ : *named, job_.certInfo->filePath, reason_);
}

WynErrCode Signing::createFields() {
    for (int index = 0; fields_ && index < fieldCount_; ++index) {
        if (const WynErrCode failure = createField(fields_[index]); failure != WYN_SUCCESS) {
            return failure;
        }
    }
    return WYN_SUCCESS;
}

WynErrCode Signing::createField(const WynSigField& field) {
    const bool isInvisible = field.ax == 0 && field.ay == 0 && field.bx == 0 && field.by == 0;
    if (!isInvisible && (field.ax == field.bx || field.ay == field.by)) {
        return WYN_ERROR_RECTANGLE;
    }
    if (field.name.empty()) {
        reason_ = "The field has no name.";
        return WYN_ERROR_CREATE_FIELD;
    }
    try {
        const std::string name = signedTextOf(field.name);
        QmDigsignInfo description, existing;
        description.setName(name);
        if (job_.signInfo && job_.signInfo->appearanceType == 0) {
            description.setRect(field.page, 0, 0, 0, 0);
        } else {
            description.setRect(field.page, field.ax, field.ay, field.bx, field.by);
        }
        if (toolkit_.getDigsign(existing, name.c_str())) {
            return WYN_ERROR_FIELD_EXISTS;
        }
        if (toolkit_.createDigsign(description)) {
            return WYN_SUCCESS;
        }
        reason_ = "The document has no page " + std::to_string(field.page) + ".";
    } catch (const QmToolException& error) {
        passOnLackOfMemory();
        if (error.getErrorCode() == QM_ERROR_FIELD_NAME) {  // a field of another kind has this name
            return WYN_ERROR_FIELD_EXISTS;
        }
        reason_ = error.getErrorCode() == QM_ERROR_PARAMETER ? error.getReason()
                  : error.getErrorCode() == QM_ERROR_CERTIFIED
                      ? "The document is certified: its author permits no new signature fields."
                      : "The document is damaged.";
    } catch (...) {
        passOnLackOfMemory();
        reason_ = "The document is damaged.";
    }
    return WYN_ERROR_CREATE_FIELD;
}

// Whether the job may write the document. Returns true without a check when the document isn't signed, or
// when the settings have no owner's password. The protection of a signed document can't change any more. So a
// user's password in the settings must be that of the document. mayChangeInput() has already checked the
// owner's password. When the job signs or makes fields, a user's password from stored settings may differ:
// this only gives a warning. When the job does neither, the permissions must be the same, too.
bool Signing::mayProtect() {
    if (!protection_.isForOwner || !isSigned()) {
        return true;
    }
    const auto rightsOf = [](const QmFileInfo& settings) {
        return std::tuple(settings.getDocPrint(), settings.getDocEdit(), settings.getCopyPermission(),
                          settings.getAccessPermission());
    };
    const bool onlyProtects = fieldCount_ < 1 && !signsSomething();
    QmFileInfo document;
    toolkit_.getDigsignFileInfo(document);
    keepsOtherProtection_ =
        (*protection_.userPassword != '\0' && !isUserPassword(job_.input, protection_.userPassword)) ||
        (job_.removesUserPassword && document.getHaveUserPassword()) ||
        (onlyProtects && rightsOf(document) != rightsOf(protection_.settings));
    return !keepsOtherProtection_ || (job_.isPasswordStored && !onlyProtects);
}

WynErrCode codeFor(QM_ERROR_CODE error) {
    switch (error) {
        case QM_ERROR_SIGN_OPTIMIZE:
            return WYN_ERROR_LINEARIZE;
        case QM_ERROR_SIGNATURE:
            return WYN_ERROR_SIGN_DATA;
        case QM_ERROR_NO_CHANGES_PERMITTED:
            return WYN_ERROR_MDP_PERMISSION;
        case QM_ERROR_TIME_STAMP:
            return WYN_ERROR_TIME_STAMP;
        case QM_ERROR_SIGNED:
            return WYN_ERROR_SIGNED_FILE_SECURITY;
        case QM_ERROR_DECRYPT_PASSWORD:
            return WYN_ERROR_PASSWORD_ENCRYPTION;
        case QM_ERROR_CERTIFICATE:
            return WYN_ERROR_CERTIFICATE_ENCRYPTION;
        case QM_ERROR_IMAGE:
            return WYN_ERROR_APPEARANCE;
        default:
            return WYN_ERROR_SIGN_OUTPUT;
    }
}

WynErrCode Signing::write() {
    try {
        if (!mayProtect()) {
            reason_ = keptProtection;
            return WYN_ERROR_SIGNED_FILE_SECURITY;
        }
        if (signsSomething()) {
            return writeSigned();
        }
        return wantsSignature() ? WYN_ERROR_NO_FIELD_NAME : writeUnsigned();
    } catch (const QmToolException& error) {
        passOnLackOfMemory();
        reason_ = error.getReason();
        if (reason_.empty() && error.getErrorCode() == QM_ERROR_WRITE) {
            reason_ = "The output can't be written.";
        }
        if (error.getErrorCode() == QM_ERROR_SIGNED) {
            topic_ = protection_.settings.getEncryption() && !isInputProtected_ ? Topic::FIXED_PROTECTION
                                                                                : Topic::FIXED_ARRANGEMENT;
        }
        return codeFor(error.getErrorCode());
    } catch (...) {
        passOnLackOfMemory();
        return WYN_ERROR_SIGN_OUTPUT;
    }
}

WynErrCode Signing::writeUnsigned() {
    toolkit_.outputDigsign(job_.output, protection_.settings, protection_.recipientsOrNull());
    return WYN_SUCCESS;
}

WynErrCode Signing::writeSigned() {
    if (!job_.certInfo) {
        return WYN_ERROR_NO_CERT_INFO;
    }
    // The field is found by its UTF-16 name, because different names can become equal in the narrow encoding.
    QmDigsignInfo field;
    if (!toolkit_.getDigsign(field, fieldToSign_->c_str())) {
        return WYN_ERROR_FIELD_NOT_FOUND;
    }
    if (field.getHasSigDict()) {
        return WYN_ERROR_ALREADY_SIGNED;
    }
    if (const WynErrCode failure = checkTimeStampSettings(*job_.signInfo); failure != WYN_SUCCESS) {
        return failure;
    }
    if (const WynErrCode failure = describeSignature(field, job_, fieldCount_ > 0); failure != WYN_SUCCESS) {
        reason_ = signerObstacle(failure, job_.certInfo->certDefine);
        return failure;
    }
    if (job_.mode == SIGN_REAL) {
        if (const WynErrCode failure = checkSigner(field); failure != WYN_SUCCESS) {
            return failure;
        }
    }
    // When the document is protected for owners of certificates, the fingerprint may be that of a recipient,
    // not of the signer.
    lacksSigner_ = !field.getCertInfo()->getHasCetificate() &&
                   !job_.certInfo->certDefine.fingerPrint.empty() && !protection_.isForCertificates;
    toolkit_.outputSignDigsign(job_.output, field, protection_.settings, protection_.recipientsOrNull(),
                               static_cast<DUMMY_SIGN_TYPE>(job_.mode));
    return WYN_SUCCESS;
}

WynErrCode Signing::checkSigner(QmDigsignInfo& signature) {
    const QmCertInfo& signer = *signature.getCertInfo();
    const bool wantsChain = job_.signInfo->addCert & 1;
    if (job_.checks.flags == 0) {
        // Even without any checks, the issuers must be found when the signature has to contain them.
        QmCertInfos chain;
        return wantsChain && QmWindowsStore().getChain(signer, chain) == CHAIN_BROKEN ? WYN_ERROR_NO_CHAIN
                                                                                      : WYN_SUCCESS;
    }
    const auto& [state, chain] = examineChain(signer, QmCertInfos(), job_.checks, nullptr);
    setSignerChain(signature, chain);
    lacksAuthority_ = !wantsChain && chain.size() > 2;  // more than the signer and the root
    if (state == ChainState::BROKEN) {
        reason_ = signer.maySign()
                      ? "The certificate of an authority is missing, or it may not stand for the signer."
                      : "The signer's certificate was not given out for signing documents.";
    } else if (state == ChainState::REVOCATION_UNASKED) {
        reason_ = "No server is asked about certificates below a root that isn't trusted.";
    }
    return codesOf(state, job_.checks.flags).signing;
}

// Whether the certificate of the authority that made the new time stamp is known to be revoked. The servers
// have little time to answer, because the document is signed already and the user is waiting.
bool Signing::isStamperRevoked() const {
    try {
        const QmCertInfos certificates = timeStampCertificates(toolkit_);
        if (!(job_.checks.flags & WYN_VERIFY_CRL) || certificates.empty()) {
            return false;
        }
        const PDF_DigSign::CertificateEffort effort(std::chrono::seconds(3));
        const ChainState state =
            examineChain(certificates[0], certificates, job_.checks, nullptr, ChainOf::TIME_STAMPER).state;
        return state == ChainState::REVOKED_CRL || state == ChainState::REVOKED_OCSP;
    } catch (...) {
        return false;
    }
}

std::string Signing::warning() {
    std::string text = toolkit_.getSignatureWarning();
    const auto add = [&text](const char* sentence) {
        text += text.empty() ? "" : " ";
        text += sentence;
    };
    if (keepsOtherProtection_) {
        add(keptProtection);
    }
    if (lacksSigner_) {
        add("The signer's certificate isn't in the store: the document doesn't show who is to sign.");
    }
    if (isStamperRevoked()) {
        add("The authority that made the time stamp has been revoked, or its server doesn't know it.");
    }
    if (lacksAuthority_) {
        add("The signature leaves out an authority between the signer and the root, so others may read that "
            "the issuer is unknown.");
        topic_ = Topic::MISSING_AUTHORITY;
    }
    return text;
}

}  // namespace

WynErrCode sign(const Job& job, std::string& reason, std::string& warning, Topic& topic) {
    Signing signing(job);
    const WynErrCode code = signing.run();
    reason = signing.reason();
    warning = code == WYN_SUCCESS ? signing.warning() : "";
    topic = signing.topic();
    return code;
}

}  // namespace PdfDigSigSub::signing
