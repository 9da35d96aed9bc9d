#include "signmodule/api/WynModule.h"

#include <string>

#include "platform/paths.h"
#include "signmodule/api/WynModuleImpl.h"
#include "signmodule/records/resultMessages.h"
#include "signmodule/records/textConversion.h"

namespace PdfDigSigSub {

namespace {

WynModuleImpl* makeImpl() {
    try {
        return new WynModuleImpl;
    } catch (...) {
        return nullptr;
    }
}

}  // namespace

WynModule::WynModule() : impl(makeImpl()) {}

WynModule::WynModule(const WynModule& other) : WynModule() {
    *this = other;
}

WynModule& WynModule::operator=(const WynModule& other) {
    if (impl && other.impl) {
        *impl = *other.impl;
    }
    return *this;
}

WynModule::~WynModule() {
    delete impl;
}

WynWString WynModule::getVersion() const {
    return WynWString(impl ? impl->getVersion().c_str() : nullptr);
}

WynWString WynModule::getErrorMessage() const {
    return (impl ? impl->getErrorMessage() : messageOf(WYN_ERROR_NOT_INITIALIZED)).c_str();
}

WynErrCode WynModule::load() {
    return impl ? impl->load() : WYN_ERROR_NOT_INITIALIZED;
}

WynErrCode WynModule::loadSetting(const WynWString& path) {
    if (!impl) {
        return WYN_ERROR_NOT_INITIALIZED;
    }
    // No file has an empty path, so a text that can't be a path counts as a missing file.
    return impl->loadSetting(quillmark::pathFromUtf16(viewOf(path)).value_or(std::string()).c_str());
}

WynWString WynModule::getSignSelectName() const {
    return impl ? impl->getSignSelectName() : WynWString();
}

WynWString WynModule::getCertSelectName() const {
    return impl ? impl->getCertSelectName() : WynWString();
}

WynWString WynModule::getOutputSelectName() const {
    return impl ? impl->getOutputSelectName() : WynWString();
}

unsigned int WynModule::getDefaultCertFlag(bool verify) const {
    return impl ? impl->getDefaultCertFlag(verify) : WYN_VERIFY_STORED;
}

WynErrCode WynModule::getSignNames(WynNamesSet& names) const {
    return impl ? impl->getSignNames(names) : WYN_ERROR_NOT_INITIALIZED;
}

WynErrCode WynModule::getCertNames(WynNamesSet& names) const {
    return impl ? impl->getCertNames(names) : WYN_ERROR_NOT_INITIALIZED;
}

WynErrCode WynModule::getOutputNames(WynNamesSet& names) const {
    return impl ? impl->getOutputNames(names) : WYN_ERROR_NOT_INITIALIZED;
}

WynErrCode WynModule::getSignInfo(const WynWString& name, WynSignInfo& info) const {
    return impl ? impl->getSignInfo(name, info) : WYN_ERROR_NOT_INITIALIZED;
}

WynErrCode WynModule::getCertInfo(const WynWString& name, WynCertInfo& info) const {
    return impl ? impl->getCertInfo(name, info) : WYN_ERROR_NOT_INITIALIZED;
}

WynErrCode WynModule::getOutputInfo(const WynWString& name, WynOutputInfo& info) const {
    return impl ? impl->getOutputInfo(name, info) : WYN_ERROR_NOT_INITIALIZED;
}

WynErrCode WynModule::addDigSig(std::istream& input, std::ostream& output, const WynOutputInfo& outputInfo,
                                int fieldCount, const WynSigField* fields, const WynWString* fieldName,
                                const WynSignInfo* signInfo, const WynCertInfo* certInfo,
                                unsigned int flags) const {
    return impl ? impl->addDigSig(input, output, outputInfo, fieldCount, fields, fieldName, signInfo,
                                  certInfo, flags)
                : WYN_ERROR_NOT_INITIALIZED;
}

WynErrCode WynModule::makeDigSig(std::istream& input, std::ostream& output, const WynOutputInfo& outputInfo,
                                 bool createField, const WynWString& fieldName, const WynSignInfo& signInfo,
                                 const WynCertInfo& certInfo, WynSignDataType dataType,
                                 const WynWString* signingTime) const {
    return impl ? impl->makeDigSig(input, output, outputInfo, createField, fieldName, signInfo, certInfo,
                                   dataType, signingTime)
                : WYN_ERROR_NOT_INITIALIZED;
}

WynErrCode WynModule::getTarget(std::istream& input, std::ostream& output, WynHashType hash, int version,
                                const char* password, const WynCertInfo* key) const {
    return impl ? impl->getTarget(input, output, hash, version, password, key) : WYN_ERROR_NOT_INITIALIZED;
}

WynErrCode WynModule::makeEmbed(std::istream& input, std::ostream& output, std::istream& signature,
                                const char* password, const WynCertInfo* key) const {
    return impl ? impl->makeEmbed(input, output, signature, password, key) : WYN_ERROR_NOT_INITIALIZED;
}

WynErrCode WynModule::addTimeStamp(std::istream& input, std::ostream& output, const WynSignInfo& signInfo,
                                   const char* password, const WynCertInfo* key) const {
    return impl ? impl->addTimeStamp(input, output, signInfo, password, key) : WYN_ERROR_NOT_INITIALIZED;
}

WynErrCode WynModule::getSignData(std::istream& input, std::ostream& output, int version,
                                  const char* password, const WynCertInfo* key) const {
    return impl ? impl->getSignData(input, output, version, password, key) : WYN_ERROR_NOT_INITIALIZED;
}

WynErrCode WynModule::getSignCert(std::istream& input, std::ostream& output, int version,
                                  const char* password, const WynCertInfo* key) const {
    return impl ? impl->getSignCert(input, output, version, password, key) : WYN_ERROR_NOT_INITIALIZED;
}

WynErrCode WynModule::getTimeStampToken(std::istream& input, std::ostream& output, int version,
                                        const char* password, const WynCertInfo* key) const {
    return impl ? impl->getTimeStampToken(input, output, version, password, key) : WYN_ERROR_NOT_INITIALIZED;
}

WynErrCode WynModule::getTimeStampCert(std::istream& input, std::ostream& output, int version,
                                       const char* password, const WynCertInfo* key) const {
    return impl ? impl->getTimeStampCert(input, output, version, password, key) : WYN_ERROR_NOT_INITIALIZED;
}

WynErrCode WynModule::clearDigSig(std::istream& input, std::ostream& output, int version,
                                  const char* password, const WynCertInfo* key) const {
    return impl ? impl->clearDigSig(input, output, version, password, key) : WYN_ERROR_NOT_INITIALIZED;
}

WynErrCode WynModule::getDocVersionPdf(std::istream& input, std::ostream& output, int version,
                                       const char* password, const WynCertInfo* key) const {
    return impl ? impl->getDocVersionPdf(input, output, version, password, key) : WYN_ERROR_NOT_INITIALIZED;
}

WynErrCode WynModule::getFieldNames(std::istream& input, WynNamesSet& names, const char* password,
                                    const WynCertInfo* key) const {
    return impl ? impl->getFieldNames(input, names, password, key) : WYN_ERROR_NOT_INITIALIZED;
}

WynErrCode WynModule::getDigSigProfile(std::istream& input, int fieldNumber, WynWString* profile,
                                       const char* password, const WynCertInfo* key) const {
    return impl ? impl->getDigSigProfile(input, fieldNumber, profile, password, key)
                : WYN_ERROR_NOT_INITIALIZED;
}

WynErrCode WynModule::getDocVersion(std::istream& input, const char* password, const WynCertInfo* key) const {
    return impl ? impl->getDocVersion(input, password, key) : WYN_ERROR_NOT_INITIALIZED;
}

WynErrCode WynModule::getDocVersion(std::istream& input, int fieldNumber, const char* password,
                                    const WynCertInfo* key) const {
    return impl ? impl->getDocVersion(input, fieldNumber, password, key) : WYN_ERROR_NOT_INITIALIZED;
}

WynErrCode WynModule::getFieldNum(std::istream& input, int version, const char* password,
                                  const WynCertInfo* key) const {
    return impl ? impl->getFieldNum(input, version, password, key) : WYN_ERROR_NOT_INITIALIZED;
}

WynErrCode WynModule::getMdpPermission(std::istream& input, int version, const char* password,
                                       const WynCertInfo* key) const {
    return impl ? impl->getMdpPermission(input, version, password, key) : WYN_ERROR_NOT_INITIALIZED;
}

WynErrCode WynModule::signatureCertNames(std::istream& input, int version, WynCertNames& names,
                                         const char* password, const WynCertInfo* key) const {
    return impl ? impl->signatureCertNames(input, version, names, password, key) : WYN_ERROR_NOT_INITIALIZED;
}

WynErrCode WynModule::signatureCertAltNames(std::istream& input, int version, WynCertAltNames& names,
                                            const char* password, const WynCertInfo* key) const {
    return impl ? impl->signatureCertAltNames(input, version, names, password, key)
                : WYN_ERROR_NOT_INITIALIZED;
}

WynErrCode WynModule::timestampCertNames(std::istream& input, int version, WynCertNames& names,
                                         const char* password, const WynCertInfo* key) const {
    return impl ? impl->timestampCertNames(input, version, names, password, key) : WYN_ERROR_NOT_INITIALIZED;
}

WynErrCode WynModule::timestampCertAltNames(std::istream& input, int version, WynCertAltNames& names,
                                            const char* password, const WynCertInfo* key) const {
    return impl ? impl->timestampCertAltNames(input, version, names, password, key)
                : WYN_ERROR_NOT_INITIALIZED;
}

WynErrCode WynModule::getCertImageNames(std::istream& certificate, WynCertNames& names,
                                        WynCertAltNames& altNames) const {
    return impl ? impl->getCertImageNames(certificate, names, altNames) : WYN_ERROR_NOT_INITIALIZED;
}

WynVerifyResult WynModule::signatureVerify(std::istream& input, int version, const char* password,
                                           const WynCertInfo* key) const {
    return impl ? impl->signatureVerify(input, version, password, key) : WYN_VERIFY_ERROR;
}

WynVerifyResult WynModule::timestampVerify(std::istream& input, int version, const char* password,
                                           const WynCertInfo* key) const {
    return impl ? impl->timestampVerify(input, version, password, key) : WYN_VERIFY_ERROR;
}

DocumentReport WynModule::examine(std::istream& input, unsigned int flags, const char* password,
                                  const WynCertInfo* key) const {
    return impl ? impl->examine(input, flags, password, key)
                : DocumentReport{WYN_ERROR_NOT_INITIALIZED, {}, false};
}

DocumentReport WynModule::listSignatures(std::istream& input, const char* password,
                                         const WynCertInfo* key) const {
    return impl ? impl->listSignatures(input, password, key)
                : DocumentReport{WYN_ERROR_NOT_INITIALIZED, {}, false};
}

WynVerifyResult WynModule::allVerify(std::istream& input, unsigned int flags, const char* password,
                                     const WynCertInfo* key) const {
    return impl ? impl->allVerify(input, flags, password, key) : WYN_VERIFY_ERROR;
}

WynCertResult WynModule::signatureCertVerify(std::istream& input, int version, unsigned int flags,
                                             const char* password, const WynCertInfo* key) const {
    return impl ? impl->signatureCertVerify(input, version, flags, password, key) : WYN_CERT_ERROR;
}

WynCertResult WynModule::timestampCertVerify(std::istream& input, int version, unsigned int flags,
                                             const char* password, const WynCertInfo* key) const {
    return impl ? impl->timestampCertVerify(input, version, flags, password, key) : WYN_CERT_ERROR;
}

}  // namespace PdfDigSigSub
