#include "platform/keystore/keyStore.h"
#include "signmodule/api/recordResult.h"
#include "signmodule/inspect/inspection.h"
#include "signmodule/inspect/verification.h"
#include "signmodule/pipeline/signatureDescription.h"
#include "signmodule/pipeline/signing.h"
#include "signmodule/records/textConversion.h"
#include "signmodule/settings/moduleSettings.h"
#include "signmodule/settings/settingsFile.h"

// The operations on documents. Functions in inspect/ and pipeline/ do the work.

namespace PdfDigSigSub {

namespace {

const char* orNull(const std::string& text) {
    return text.empty() ? nullptr : text.c_str();
}

// Whether the stored setting with the name `output.name` has the same user's password as `output`.
bool isPasswordStored(const WynOutputInfo& output, const NamedSettings<WynOutputInfo>& settings) {
    WynOutputInfo stored;
    return settings.get(output.name, stored) == WYN_SUCCESS &&
           std::string_view(stored.userPassword) == output.userPassword;
}

}  // namespace

CertificateChecks WynModuleImpl::checksFor(unsigned int flags, unsigned int storedFlags) {
    constexpr unsigned int known =
        WYN_VERIFY_CRL | WYN_VERIFY_CACHE | WYN_VERIFY_TRUST | WYN_VERIFY_DATE | WYN_VERIFY_NO_LDAP;
    unsigned int used = flags & WYN_VERIFY_STORED ? storedFlags : flags;
    if (used != 0 && (used & known) == 0) {
        used = ModuleSettings().vrfyFlag;  // all flags are unknown, but the caller wants some check
    }
    const std::lock_guard lock(threads_->mutex);
    if ((used & WYN_VERIFY_CACHE) && crlCacheFolder_.empty()) {  // no settings were loaded
        crlCacheFolder_ = findSettingsPaths().cacheFolder;
    }
    return {used, orNull(crlCacheFolder_), orNull(dirServerList_)};
}

InputPdf WynModuleImpl::inputOf(std::istream& document, const char* password, const WynCertInfo* key) {
    return {document, password, key, &errorReason(), &ownOutcome().topic};
}

WynErrCode WynModuleImpl::addDigSig(std::istream& input, std::ostream& output,
                                    const WynOutputInfo& outputInfo, int fieldCount,
                                    const WynSigField* fields, const WynWString* fieldName,
                                    const WynSignInfo* signInfo, const WynCertInfo* certInfo,
                                    unsigned int flags) {
    return write(WYN_ERROR_SIGN_OUTPUT, input, output, [&] {
        const WynErrCode result =
            signing::sign({.input = input,
                           .output = output,
                           .outputInfo = outputInfo,
                           .fieldCount = fieldCount,
                           .fields = fields,
                           .fieldName = fieldName,
                           .signInfo = signInfo,
                           .certInfo = certInfo,
                           .checks = checksFor(flags, settings_->signFlag),
                           .isPasswordStored = isPasswordStored(outputInfo, settings_->output),
                           .removesUserPassword = ownOutcome().removesUserPassword},
                          errorReason(), warning(), ownOutcome().topic);
        if (result == WYN_SUCCESS) {
            ownOutcome().removesUserPassword = false;  // it counted for this document
        }
        return result;
    });
}

WynErrCode WynModuleImpl::makeDigSig(std::istream& input, std::ostream& output,
                                     const WynOutputInfo& outputInfo, bool createField,
                                     const WynWString& fieldName, const WynSignInfo& signInfo,
                                     const WynCertInfo& certInfo, WynSignDataType dataType,
                                     const WynWString* signingTime) {
    return write(WYN_ERROR_SIGN_OUTPUT, input, output, [&] {
        WynSignInfo withoutTimeStamp = signInfo;
        withoutTimeStamp.timestampType = 0;
        const std::string wanted = signingTime ? narrowOf(*signingTime) : "";
        const auto time = signingTimeIn(wanted);
        if (!time && !wanted.empty()) {
            errorReason() = "The signing time doesn't exist, or isn't written as YYYYMMDDHHMMSSZ: " + wanted;
            return WYN_ERROR_ARGUMENTS_MISMATCH;
        }
        return signing::sign({.input = input,
                              .output = output,
                              .outputInfo = outputInfo,
                              .fieldName = &fieldName,
                              .signInfo = &withoutTimeStamp,
                              .certInfo = &certInfo,
                              .mode = dataType,
                              .signingTime = time,
                              .isPasswordStored = isPasswordStored(outputInfo, settings_->output),
                              .useExistingField = !createField},
                             errorReason(), warning(), ownOutcome().topic);
    });
}

WynErrCode WynModuleImpl::getTarget(std::istream& input, std::ostream& output, WynHashType hash, int version,
                                    const char* password, const WynCertInfo* key) {
    return write(WYN_ERROR_TARGET, input, output,
                 [&] { return signing::getTarget(inputOf(input, password, key), output, hash, version); });
}

WynErrCode WynModuleImpl::makeEmbed(std::istream& input, std::ostream& output, std::istream& signature,
                                    const char* password, const WynCertInfo* key) {
    return write(WYN_ERROR_EMBED, input, output, [&] {
        errorReason() = PDF_Base::obstacleBetween(signature, output);
        return errorReason().empty() ? signing::makeEmbed(inputOf(input, password, key), output, signature,
                                                          outcome().expectedSigner, errorReason(), warning())
                                     : WYN_ERROR_EMBED;
    });
}

WynErrCode WynModuleImpl::addTimeStamp(std::istream& input, std::ostream& output, const WynSignInfo& signInfo,
                                       const char* password, const WynCertInfo* key) {
    return write(WYN_ERROR_ADD_TIME_STAMP, input, output, [&] {
        return signing::addTimeStamp(inputOf(input, password, key), output, signInfo, errorReason(),
                                     warning());
    });
}

WynErrCode WynModuleImpl::getSignData(std::istream& input, std::ostream& output, int version,
                                      const char* password, const WynCertInfo* key) {
    return write(WYN_ERROR_INSPECT_OUTPUT, input, output,
                 [&] { return inspection::getSignData(inputOf(input, password, key), output, version); });
}

WynErrCode WynModuleImpl::getSignCert(std::istream& input, std::ostream& output, int version,
                                      const char* password, const WynCertInfo* key) {
    return write(WYN_ERROR_INSPECT_OUTPUT, input, output,
                 [&] { return inspection::getSignCert(inputOf(input, password, key), output, version); });
}

WynErrCode WynModuleImpl::getTimeStampToken(std::istream& input, std::ostream& output, int version,
                                            const char* password, const WynCertInfo* key) {
    return write(WYN_ERROR_INSPECT_OUTPUT, input, output, [&] {
        return inspection::getTimeStampToken(inputOf(input, password, key), output, version);
    });
}

WynErrCode WynModuleImpl::getTimeStampCert(std::istream& input, std::ostream& output, int version,
                                           const char* password, const WynCertInfo* key) {
    return write(WYN_ERROR_INSPECT_OUTPUT, input, output, [&] {
        return inspection::getTimeStampCert(inputOf(input, password, key), output, version);
    });
}

WynErrCode WynModuleImpl::clearDigSig(std::istream& input, std::ostream& output, int version,
                                      const char* password, const WynCertInfo* key) {
    return write(WYN_ERROR_INSPECT_OUTPUT, input, output,
                 [&] { return inspection::clearDigSig(inputOf(input, password, key), output, version); });
}

WynErrCode WynModuleImpl::getDocVersionPdf(std::istream& input, std::ostream& output, int version,
                                           const char* password, const WynCertInfo* key) {
    return write(WYN_ERROR_INSPECT_OUTPUT, input, output, [&] {
        return inspection::getDocVersionPdf(inputOf(input, password, key), output, version, errorReason());
    });
}

WynErrCode WynModuleImpl::getFieldNames(std::istream& input, WynNamesSet& names, const char* password,
                                        const WynCertInfo* key) {
    return run([&] {
        std::vector<std::u16string> found;
        const WynErrCode result = inspection::getFieldNames(inputOf(input, password, key), found);
        names.allocate(static_cast<int>(found.size()));
        for (std::size_t index = 0; index < found.size(); ++index) {
            names.names[index] = found[index].c_str();
        }
        return result;
    });
}

WynErrCode WynModuleImpl::getDigSigProfile(std::istream& input, int fieldNumber, WynWString* profile,
                                           const char* password, const WynCertInfo* key) {
    return run(
        [&] { return inspection::getDigSigProfile(inputOf(input, password, key), fieldNumber, profile); });
}

WynErrCode WynModuleImpl::getDocVersion(std::istream& input, const char* password, const WynCertInfo* key) {
    return run([&] { return inspection::getDocVersion(inputOf(input, password, key)); });
}

WynErrCode WynModuleImpl::getDocVersion(std::istream& input, int fieldNumber, const char* password,
                                        const WynCertInfo* key) {
    return run([&] { return inspection::getDocVersion(inputOf(input, password, key), fieldNumber); });
}

WynErrCode WynModuleImpl::getFieldNum(std::istream& input, int version, const char* password,
                                      const WynCertInfo* key) {
    return run([&] { return inspection::getFieldNum(inputOf(input, password, key), version); });
}

WynErrCode WynModuleImpl::getMdpPermission(std::istream& input, int version, const char* password,
                                           const WynCertInfo* key) {
    return run([&] { return inspection::getMdpPermission(inputOf(input, password, key), version); });
}

WynErrCode WynModuleImpl::signatureCertNames(std::istream& input, int version, WynCertNames& names,
                                             const char* password, const WynCertInfo* key) {
    return run([&] { return inspection::signatureCertNames(inputOf(input, password, key), version, names); });
}

WynErrCode WynModuleImpl::signatureCertAltNames(std::istream& input, int version, WynCertAltNames& names,
                                                const char* password, const WynCertInfo* key) {
    return run(
        [&] { return inspection::signatureCertAltNames(inputOf(input, password, key), version, names); });
}

WynErrCode WynModuleImpl::timestampCertNames(std::istream& input, int version, WynCertNames& names,
                                             const char* password, const WynCertInfo* key) {
    return run([&] { return inspection::timestampCertNames(inputOf(input, password, key), version, names); });
}

WynErrCode WynModuleImpl::timestampCertAltNames(std::istream& input, int version, WynCertAltNames& names,
                                                const char* password, const WynCertInfo* key) {
    return run(
        [&] { return inspection::timestampCertAltNames(inputOf(input, password, key), version, names); });
}

WynErrCode WynModuleImpl::getCertImageNames(std::istream& certificate, WynCertNames& names,
                                            WynCertAltNames& altNames) {
    return run([&] { return inspection::getCertImageNames(certificate, names, altNames); });
}

WynVerifyResult WynModuleImpl::signatureVerify(std::istream& input, int version, const char* password,
                                               const WynCertInfo* key) {
    return run(WYN_VERIFY_ERROR,
               [&] { return verification::signatureVerify(inputOf(input, password, key), version); });
}

WynVerifyResult WynModuleImpl::timestampVerify(std::istream& input, int version, const char* password,
                                               const WynCertInfo* key) {
    return run(WYN_VERIFY_ERROR,
               [&] { return verification::timestampVerify(inputOf(input, password, key), version); });
}

DocumentReport WynModuleImpl::examine(std::istream& input, unsigned int flags, const char* password,
                                      const WynCertInfo* key) {
    DocumentReport report;
    report.code = run([&] {
        report = PdfDigSigSub::examine(inputOf(input, password, key), checksFor(flags, settings_->vrfyFlag));
        if (std::ranges::any_of(report.fields, lacksIssuer, &SignatureFieldReport::certificate)) {
            errorReason() = quillmark::keyStoreObstacle();
        }
        return report.code;
    });
    return report;
}

DocumentReport WynModuleImpl::listSignatures(std::istream& input, const char* password,
                                             const WynCertInfo* key) {
    DocumentReport report;
    report.code = run([&] {
        report = PdfDigSigSub::listSignatures(inputOf(input, password, key));
        return report.code;
    });
    return report;
}

WynVerifyResult WynModuleImpl::allVerify(std::istream& input, unsigned int flags, const char* password,
                                         const WynCertInfo* key) {
    return run(WYN_VERIFY_ERROR, [&] {
        const WynVerifyResult result =
            verification::allVerify(inputOf(input, password, key), checksFor(flags, settings_->vrfyFlag));
        if (result == WYN_VERIFY_INVALID) {
            errorReason() = quillmark::keyStoreObstacle();
        }
        return result;
    });
}

WynCertResult WynModuleImpl::signatureCertVerify(std::istream& input, int version, unsigned int flags,
                                                 const char* password, const WynCertInfo* key) {
    return run(WYN_CERT_ERROR, [&] {
        return verification::signatureCertVerify(inputOf(input, password, key), version,
                                                 checksFor(flags, settings_->vrfyFlag));
    });
}

WynCertResult WynModuleImpl::timestampCertVerify(std::istream& input, int version, unsigned int flags,
                                                 const char* password, const WynCertInfo* key) {
    return run(WYN_CERT_ERROR, [&] {
        return verification::timestampCertVerify(inputOf(input, password, key), version,
                                                 checksFor(flags, settings_->vrfyFlag));
    });
}

}  // namespace PdfDigSigSub
