#include "bindings/facade/WynModule.h"

#include <istream>
#include <limits>
#include <string>
#include <utility>

#include "bindings/facade/LxCPPStreamIO.h"
#include "platform/largePages.h"
#include "platform/textEncoding.h"
#include "signmodule/callback/WynModuleLxNN.h"

// Bytes and callbacks cross the border, no standard streams: those of the module's library are others.

namespace PdfDigSig {

using PdfDigSigSub::WynModuleLxNN;

namespace {

// Before anybody sets a password.
[[maybe_unused]] const bool encodingChosen = (quillmark::useUtf8WhenUnset(), true);

// An input from its beginning to its end. One that can't be had whole has no bytes, and the module refuses
// it.
class Whole {
public:
    explicit Whole(std::istream& input) {
        try {
            input.clear();
            constexpr std::streamoff most = std::numeric_limits<int>::max();
            const std::streamoff length = input.seekg(0, std::ios_base::end).tellg();
            if (length < 0 || length > most) {
                return;
            }
            bytes_.reserve(static_cast<std::size_t>(length));
            quillmark::preferLargePages(bytes_.data(), bytes_.capacity());
            isComplete_ = PdfDigSigSub::readWhole(input, bytes_);
        } catch (...) {
        }
    }

    const char* data() const { return isComplete_ ? bytes_.data() : nullptr; }
    int length() const { return isComplete_ ? static_cast<int>(bytes_.size()) : 0; }

private:
    std::string bytes_;
    bool isComplete_ = false;
};

WynModuleLxNN* newModule() {
    try {
        return new WynModuleLxNN();
    } catch (...) {
        return nullptr;
    }
}

constexpr WynErrCode notInitialized = WYN_ERROR_NOT_INITIALIZED;

// What operations give without a module.
template <typename Result>
constexpr Result withoutModule = Result(1);  // an error, as verdicts count
template <>
constexpr WynErrCode withoutModule<WynErrCode> = notInitialized;

// Operations that read a document, and those that write one, too.
template <typename Result, typename... Parameters, typename... Arguments>
Result inspect(const WynModuleLxNN* module,
               Result (WynModuleLxNN::*operation)(const char*, int, Parameters...) const, std::istream& input,
               Arguments&&... arguments) {
    if (!module) {
        return withoutModule<Result>;
    }
    const Whole document(input);
    return (module->*operation)(document.data(), document.length(), std::forward<Arguments>(arguments)...);
}

template <typename Operation, typename... Arguments>
WynErrCode write(const WynModuleLxNN* module, Operation operation, std::istream& input, std::ostream& output,
                 Arguments&&... arguments) {
    // Into the stream that it comes from, the result would be mixed with the document.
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

WynErrCode WynModule::load() {
    return module_ ? module_->load() : notInitialized;
}

WynErrCode WynModule::loadSetting(const WynWString& path) {
    if (!module_) {
        return notInitialized;
    }
    return path.empty() ? WYN_ERROR_LOAD_SETTINGS : module_->loadSetting(path);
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
    return write(module_, &WynModuleLxNN::addDigSig2, input, output, outputInfo, fieldCount, fields,
                 fieldName, signInfo, certInfo, flags);
}

WynErrCode WynModule::makeDigSig(std::istream& input, std::ostream& output, const WynOutputInfo& outputInfo,
                                 bool createField, const WynWString& fieldName, const WynSignInfo& signInfo,
                                 const WynCertInfo& certInfo, WynSignDataType dataType,
                                 const WynWString* signingTime) const {
    return write(module_, &WynModuleLxNN::makeDigSig2, input, output, outputInfo, createField, fieldName,
                 signInfo, certInfo, dataType, signingTime);
}

WynErrCode WynModule::getTarget(std::istream& input, std::ostream& output, WynHashType hash, int version,
                                const char* password, const WynCertInfo* key) const {
    return write(module_, &WynModuleLxNN::getTarget2, input, output, hash, version, password, key);
}

WynErrCode WynModule::makeEmbed(std::istream& input, std::ostream& output, std::istream& signature,
                                const char* password, const WynCertInfo* key) const {
    if (!module_) {
        return notInitialized;
    }
    const Whole data(signature);
    return write(module_, &WynModuleLxNN::makeEmbed2, input, output, data.data(), data.length(), password,
                 key);
}

WynErrCode WynModule::addTimeStamp(std::istream& input, std::ostream& output, const WynSignInfo& signInfo,
                                   const char* password, const WynCertInfo* key) const {
    return write(module_, &WynModuleLxNN::addTimeStamp2, input, output, signInfo, password, key);
}

// --- extract

WynErrCode WynModule::getSignData(std::istream& input, std::ostream& output, int version,
                                  const char* password, const WynCertInfo* key) const {
    return write(module_, &WynModuleLxNN::getSignData2, input, output, version, password, key);
}

WynErrCode WynModule::getSignCert(std::istream& input, std::ostream& output, int version,
                                  const char* password, const WynCertInfo* key) const {
    return write(module_, &WynModuleLxNN::getSignCert2, input, output, version, password, key);
}

WynErrCode WynModule::getTimeStampToken(std::istream& input, std::ostream& output, int version,
                                        const char* password, const WynCertInfo* key) const {
    return write(module_, &WynModuleLxNN::getTimeStampToken2, input, output, version, password, key);
}

WynErrCode WynModule::getTimeStampCert(std::istream& input, std::ostream& output, int version,
                                       const char* password, const WynCertInfo* key) const {
    return write(module_, &WynModuleLxNN::getTimeStampCert2, input, output, version, password, key);
}

WynErrCode WynModule::clearDigSig(std::istream& input, std::ostream& output, int version,
                                  const char* password, const WynCertInfo* key) const {
    return write(module_, &WynModuleLxNN::clearDigSig2, input, output, version, password, key);
}

WynErrCode WynModule::getDocVersionPdf(std::istream& input, std::ostream& output, int version,
                                       const char* password, const WynCertInfo* key) const {
    return write(module_, &WynModuleLxNN::getDocVersionPdf2, input, output, version, password, key);
}

// --- inspect

WynErrCode WynModule::getFieldNames(std::istream& input, WynNamesSet& names, const char* password,
                                    const WynCertInfo* key) const {
    return inspect(module_, &WynModuleLxNN::getFieldNames2, input, names, password, key);
}

WynErrCode WynModule::getDigSigProfile(std::istream& input, int fieldNumber, WynWString* profile,
                                       const char* password, const WynCertInfo* key) const {
    return inspect(module_, &WynModuleLxNN::getDigSigProfile2, input, fieldNumber, profile, password, key);
}

WynErrCode WynModule::getDocVersion(std::istream& input, const char* password, const WynCertInfo* key) const {
    return inspect<WynErrCode, const char*, const WynCertInfo*>(module_, &WynModuleLxNN::getDocVersion2,
                                                                input, password, key);
}

WynErrCode WynModule::getDocVersion(std::istream& input, int fieldNumber, const char* password,
                                    const WynCertInfo* key) const {
    return inspect<WynErrCode, int, const char*, const WynCertInfo*>(module_, &WynModuleLxNN::getDocVersion2,
                                                                     input, fieldNumber, password, key);
}

WynErrCode WynModule::getFieldNum(std::istream& input, int version, const char* password,
                                  const WynCertInfo* key) const {
    return inspect(module_, &WynModuleLxNN::getFieldNum2, input, version, password, key);
}

WynErrCode WynModule::getMdpPermission(std::istream& input, int version, const char* password,
                                       const WynCertInfo* key) const {
    return inspect(module_, &WynModuleLxNN::getMdpPermission2, input, version, password, key);
}

WynErrCode WynModule::signatureCertNames(std::istream& input, int version, WynCertNames& names,
                                         const char* password, const WynCertInfo* key) const {
    return inspect(module_, &WynModuleLxNN::signatureCertNames2, input, version, names, password, key);
}

WynErrCode WynModule::signatureCertAltNames(std::istream& input, int version, WynCertAltNames& names,
                                            const char* password, const WynCertInfo* key) const {
    return inspect(module_, &WynModuleLxNN::signatureCertAltNames2, input, version, names, password, key);
}

WynErrCode WynModule::timestampCertNames(std::istream& input, int version, WynCertNames& names,
                                         const char* password, const WynCertInfo* key) const {
    return inspect(module_, &WynModuleLxNN::timestampCertNames2, input, version, names, password, key);
}

WynErrCode WynModule::timestampCertAltNames(std::istream& input, int version, WynCertAltNames& names,
                                            const char* password, const WynCertInfo* key) const {
    return inspect(module_, &WynModuleLxNN::timestampCertAltNames2, input, version, names, password, key);
}

WynErrCode WynModule::getCertImageNames(std::istream& certificate, WynCertNames& names,
                                        WynCertAltNames& altNames) const {
    return inspect(module_, &WynModuleLxNN::getCertImageNames2, certificate, names, altNames);
}

// --- verify

WynVerifyResult WynModule::signatureVerify(std::istream& input, int version, const char* password,
                                           const WynCertInfo* key) const {
    return inspect(module_, &WynModuleLxNN::signatureVerify2, input, version, password, key);
}

WynVerifyResult WynModule::timestampVerify(std::istream& input, int version, const char* password,
                                           const WynCertInfo* key) const {
    return inspect(module_, &WynModuleLxNN::timestampVerify2, input, version, password, key);
}

WynVerifyResult WynModule::allVerify(std::istream& input, unsigned int flags, const char* password,
                                     const WynCertInfo* key) const {
    return inspect(module_, &WynModuleLxNN::allVerify2, input, flags, password, key);
}

WynCertResult WynModule::signatureCertVerify(std::istream& input, int version, unsigned int flags,
                                             const char* password, const WynCertInfo* key) const {
    return inspect(module_, &WynModuleLxNN::signatureCertVerify2, input, version, flags, password, key);
}

WynCertResult WynModule::timestampCertVerify(std::istream& input, int version, unsigned int flags,
                                             const char* password, const WynCertInfo* key) const {
    return inspect(module_, &WynModuleLxNN::timestampCertVerify2, input, version, flags, password, key);
}

}  // namespace PdfDigSig
