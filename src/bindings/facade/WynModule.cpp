#include "bindings/facade/WynModule.h"

#include <istream>
#include <ostream>
#include <utility>

#include "bindings/facade/LxCPPStreamIO.h"
#include "signmodule/callback/WynModuleLxNN.h"

// The module gets callbacks in place of streams, because the module's library is built with another standard
// library, whose streams are different.

namespace PdfDigSig {

using PdfDigSigSub::LxNNStreamIO;
using PdfDigSigSub::WynModuleLxNN;

namespace {

WynModuleLxNN* newModule() {
    try {
        return new WynModuleLxNN();
    } catch (...) {
        return nullptr;
    }
}

constexpr WynErrCode notInitialized = WYN_ERROR_NOT_INITIALIZED;

// The result of an operation when there is no module.
template <typename Result>
constexpr Result withoutModule = Result(1);  // WYN_VERIFY_ERROR or WYN_CERT_ERROR
template <>
constexpr WynErrCode withoutModule<WynErrCode> = notInitialized;

// inspect() runs an operation that only reads. write() runs an operation that also has an output.
template <typename Result, typename... Parameters, typename... Arguments>
Result inspect(const WynModuleLxNN* module,
               Result (WynModuleLxNN::*operation)(LxNNStreamIO*, Parameters...) const, std::istream& input,
               Arguments&&... arguments) {
    if (!module) {
        return withoutModule<Result>;
    }
    LxCPPStreamIO document(input);
    return (module->*operation)(&document, std::forward<Arguments>(arguments)...);
}

template <typename Operation, typename... Arguments>
WynErrCode write(const WynModuleLxNN* module, Operation operation, std::istream& input, std::ostream& output,
                 Arguments&&... arguments) {
    // When input and output are the same stream, the operation fails and writes nothing. Otherwise the result
    // would be mixed with the document.
    std::ostream nowhere(nullptr);
    LxCPPStreamIO callback(input.rdbuf() == output.rdbuf() ? nowhere : output);
    const WynErrCode result =
        inspect(module, operation, input, &callback, std::forward<Arguments>(arguments)...);
    return result == WYN_SUCCESS && !callback.finish() ? module->outputFailed() : result;
}

}  // namespace

WynModule::WynModule() : module_(newModule()) {}

WynModule::WynModule(const WynModule&) : WynModule() {}

WynModule& WynModule::operator=(const WynModule&) {
    return *this;
}

WynModule::~WynModule() {
    delete module_;
}

WynWString WynModule::getErrorMessage() const {
    if (module_) {
        return module_->getErrorMessage();
    }
    return WynModuleLxNN::isJapaneseSub() ? u"初期化が完了していません。" : u"Not initialized.";
}

WynWString WynModule::getErrorReason() const {
    return module_ ? module_->getErrorReason() : WynWString();
}

WynWString WynModule::getWarning() const {
    return module_ ? module_->getWarning() : WynWString();
}

WynErrCode WynModule::load() {
    return module_ ? module_->load() : notInitialized;
}

WynErrCode WynModule::loadSetting(const WynWString& path) {
    return module_ ? module_->loadSetting(path) : notInitialized;
}

unsigned int WynModule::getDefaultCertFlag(bool verify) const {
    return module_ ? module_->getDefaultCertFlag(verify) : static_cast<unsigned int>(WYN_VERIFY_STORED);
}

WynWString WynModule::getVersion() const {
    return module_ ? module_->getVersion() : WynWString();
}

WynWString WynModule::getSignSelectName() const {
    return module_ ? module_->getSignSelectName() : WynWString();
}

WynWString WynModule::getCertSelectName() const {
    return module_ ? module_->getCertSelectName() : WynWString();
}

WynWString WynModule::getOutputSelectName() const {
    return module_ ? module_->getOutputSelectName() : WynWString();
}

WynErrCode WynModule::getSignNames(WynNamesSet& names) const {
    return module_ ? module_->getSignNames(names) : notInitialized;
}

WynErrCode WynModule::getSignInfo(const WynWString& name, WynSignInfo& info) const {
    return module_ ? module_->getSignInfo(name, info) : notInitialized;
}

WynErrCode WynModule::getCertNames(WynNamesSet& names) const {
    return module_ ? module_->getCertNames(names) : notInitialized;
}

WynErrCode WynModule::getCertInfo(const WynWString& name, WynCertInfo& info) const {
    return module_ ? module_->getCertInfo(name, info) : notInitialized;
}

WynErrCode WynModule::getOutputNames(WynNamesSet& names) const {
    return module_ ? module_->getOutputNames(names) : notInitialized;
}

WynErrCode WynModule::getOutputInfo(const WynWString& name, WynOutputInfo& info) const {
    return module_ ? module_->getOutputInfo(name, info) : notInitialized;
}

// --- sign

WynErrCode WynModule::addDigSig(std::istream& input, std::ostream& output, const WynOutputInfo& outputInfo,
                                int fieldCount, const WynSigField* fields, const WynWString* fieldName,
                                const WynSignInfo* signInfo, const WynCertInfo* certInfo,
                                unsigned int flags) const {
    return write(module_, &WynModuleLxNN::addDigSig, input, output, outputInfo, fieldCount, fields, fieldName,
                 signInfo, certInfo, flags);
}

WynErrCode WynModule::makeDigSig(std::istream& input, std::ostream& output, const WynOutputInfo& outputInfo,
                                 bool createField, const WynWString& fieldName, const WynSignInfo& signInfo,
                                 const WynCertInfo& certInfo, WynSignDataType dataType,
                                 const WynWString* signingTime) const {
    return write(module_, &WynModuleLxNN::makeDigSig, input, output, outputInfo, createField, fieldName,
                 signInfo, certInfo, dataType, signingTime);
}

WynErrCode WynModule::getTarget(std::istream& input, std::ostream& output, WynHashType hash, int version,
                                const char* password, const WynCertInfo* key) const {
    return write(module_, &WynModuleLxNN::getTarget, input, output, hash, version, password, key);
}

WynErrCode WynModule::makeEmbed(std::istream& input, std::ostream& output, std::istream& signature,
                                const char* password, const WynCertInfo* key) const {
    if (!module_) {
        return notInitialized;
    }
    LxCPPStreamIO data(signature);
    return write(module_, &WynModuleLxNN::makeEmbed, input, output, &data, password, key);
}

WynErrCode WynModule::addTimeStamp(std::istream& input, std::ostream& output, const WynSignInfo& signInfo,
                                   const char* password, const WynCertInfo* key) const {
    return write(module_, &WynModuleLxNN::addTimeStamp, input, output, signInfo, password, key);
}

// --- extract

WynErrCode WynModule::getSignData(std::istream& input, std::ostream& output, int version,
                                  const char* password, const WynCertInfo* key) const {
    return write(module_, &WynModuleLxNN::getSignData, input, output, version, password, key);
}

WynErrCode WynModule::getSignCert(std::istream& input, std::ostream& output, int version,
                                  const char* password, const WynCertInfo* key) const {
    return write(module_, &WynModuleLxNN::getSignCert, input, output, version, password, key);
}

WynErrCode WynModule::getTimeStampToken(std::istream& input, std::ostream& output, int version,
                                        const char* password, const WynCertInfo* key) const {
    return write(module_, &WynModuleLxNN::getTimeStampToken, input, output, version, password, key);
}

WynErrCode WynModule::getTimeStampCert(std::istream& input, std::ostream& output, int version,
                                       const char* password, const WynCertInfo* key) const {
    return write(module_, &WynModuleLxNN::getTimeStampCert, input, output, version, password, key);
}

WynErrCode WynModule::clearDigSig(std::istream& input, std::ostream& output, int version,
                                  const char* password, const WynCertInfo* key) const {
    return write(module_, &WynModuleLxNN::clearDigSig, input, output, version, password, key);
}

WynErrCode WynModule::getDocVersionPdf(std::istream& input, std::ostream& output, int version,
                                       const char* password, const WynCertInfo* key) const {
    return write(module_, &WynModuleLxNN::getDocVersionPdf, input, output, version, password, key);
}

// --- inspect

WynErrCode WynModule::getFieldNames(std::istream& input, WynNamesSet& names, const char* password,
                                    const WynCertInfo* key) const {
    return inspect(module_, &WynModuleLxNN::getFieldNames, input, names, password, key);
}

WynErrCode WynModule::getDigSigProfile(std::istream& input, int fieldNumber, WynWString* profile,
                                       const char* password, const WynCertInfo* key) const {
    return inspect(module_, &WynModuleLxNN::getDigSigProfile, input, fieldNumber, profile, password, key);
}

WynErrCode WynModule::getDocVersion(std::istream& input, const char* password, const WynCertInfo* key) const {
    return inspect<WynErrCode, const char*, const WynCertInfo*>(module_, &WynModuleLxNN::getDocVersion, input,
                                                                password, key);
}

WynErrCode WynModule::getDocVersion(std::istream& input, int fieldNumber, const char* password,
                                    const WynCertInfo* key) const {
    return inspect<WynErrCode, int, const char*, const WynCertInfo*>(module_, &WynModuleLxNN::getDocVersion,
                                                                     input, fieldNumber, password, key);
}

WynErrCode WynModule::getFieldNum(std::istream& input, int version, const char* password,
                                  const WynCertInfo* key) const {
    return inspect(module_, &WynModuleLxNN::getFieldNum, input, version, password, key);
}

WynErrCode WynModule::getMdpPermission(std::istream& input, int version, const char* password,
                                       const WynCertInfo* key) const {
    return inspect(module_, &WynModuleLxNN::getMdpPermission, input, version, password, key);
}

WynErrCode WynModule::signatureCertNames(std::istream& input, int version, WynCertNames& names,
                                         const char* password, const WynCertInfo* key) const {
    return inspect(module_, &WynModuleLxNN::signatureCertNames, input, version, names, password, key);
}

WynErrCode WynModule::signatureCertAltNames(std::istream& input, int version, WynCertAltNames& names,
                                            const char* password, const WynCertInfo* key) const {
    return inspect(module_, &WynModuleLxNN::signatureCertAltNames, input, version, names, password, key);
}

WynErrCode WynModule::timestampCertNames(std::istream& input, int version, WynCertNames& names,
                                         const char* password, const WynCertInfo* key) const {
    return inspect(module_, &WynModuleLxNN::timestampCertNames, input, version, names, password, key);
}

WynErrCode WynModule::timestampCertAltNames(std::istream& input, int version, WynCertAltNames& names,
                                            const char* password, const WynCertInfo* key) const {
    return inspect(module_, &WynModuleLxNN::timestampCertAltNames, input, version, names, password, key);
}

WynErrCode WynModule::getCertImageNames(std::istream& certificate, WynCertNames& names,
                                        WynCertAltNames& altNames) const {
    return inspect(module_, &WynModuleLxNN::getCertImageNames, certificate, names, altNames);
}

// --- verify

WynVerifyResult WynModule::signatureVerify(std::istream& input, int version, const char* password,
                                           const WynCertInfo* key) const {
    return inspect(module_, &WynModuleLxNN::signatureVerify, input, version, password, key);
}

WynVerifyResult WynModule::timestampVerify(std::istream& input, int version, const char* password,
                                           const WynCertInfo* key) const {
    return inspect(module_, &WynModuleLxNN::timestampVerify, input, version, password, key);
}

WynVerifyResult WynModule::allVerify(std::istream& input, unsigned int flags, const char* password,
                                     const WynCertInfo* key) const {
    return inspect(module_, &WynModuleLxNN::allVerify, input, flags, password, key);
}

WynCertResult WynModule::signatureCertVerify(std::istream& input, int version, unsigned int flags,
                                             const char* password, const WynCertInfo* key) const {
    return inspect(module_, &WynModuleLxNN::signatureCertVerify, input, version, flags, password, key);
}

WynCertResult WynModule::timestampCertVerify(std::istream& input, int version, unsigned int flags,
                                             const char* password, const WynCertInfo* key) const {
    return inspect(module_, &WynModuleLxNN::timestampCertVerify, input, version, flags, password, key);
}

}  // namespace PdfDigSig
