#include "signmodule/callback/WynModuleLxNN.h"

#include <utility>

#include "platform/language.h"
#include "signmodule/api/WynModuleImpl.h"
#include "signmodule/callback/callbackInput.h"
#include "signmodule/records/textConversion.h"

namespace PdfDigSigSub {

namespace {

// Runs an operation with an output. The last bytes of the output are handed over by finish(): if that fails,
// the operation has failed.
template <typename... Parameters, typename... Arguments>
WynErrCode write(const WynModule& module,
                 WynErrCode (WynModule::*operation)(std::istream&, std::ostream&, Parameters...) const,
                 CallbackInput input, LxNNStreamIO* callback, Arguments&&... arguments) {
    LxNNStream output(callback);
    const WynErrCode result = (module.*operation)(input, output, std::forward<Arguments>(arguments)...);
    return result == WYN_SUCCESS && !output.finish()
               ? WynModuleImpl::getWynModuleImplPtr(module)->outputFailed()
               : result;
}

}  // namespace

bool WynModuleLxNN::isJapaneseSub() {
    return quillmark::isJapaneseUser();
}

WynWString WynModuleLxNN::getErrorReason() const {
    return wideOf(WynModuleImpl::getWynModuleImplPtr(*this)->getErrorReason());
}

WynWString WynModuleLxNN::getWarning() const {
    return wideOf(WynModuleImpl::getWynModuleImplPtr(*this)->getWarning());
}

WynErrCode WynModuleLxNN::outputFailed() const {
    return WynModuleImpl::getWynModuleImplPtr(*this)->outputFailed();
}

WynErrCode WynModuleLxNN::addDigSig(LxNNStreamIO* input, LxNNStreamIO* output,
                                    const WynOutputInfo& outputInfo, int fieldCount,
                                    const WynSigField* fields, const WynWString* fieldName,
                                    const WynSignInfo* signInfo, const WynCertInfo* certInfo,
                                    unsigned int flags) const {
    return write(*this, &WynModule::addDigSig, CallbackInput(input), output, outputInfo, fieldCount, fields,
                 fieldName, signInfo, certInfo, flags);
}

WynErrCode WynModuleLxNN::addDigSig2(const char* input, int length, LxNNStreamIO* output,
                                     const WynOutputInfo& outputInfo, int fieldCount,
                                     const WynSigField* fields, const WynWString* fieldName,
                                     const WynSignInfo* signInfo, const WynCertInfo* certInfo,
                                     unsigned int flags) const {
    return write(*this, &WynModule::addDigSig, CallbackInput(input, length), output, outputInfo, fieldCount,
                 fields, fieldName, signInfo, certInfo, flags);
}

WynErrCode WynModuleLxNN::makeDigSig(LxNNStreamIO* input, LxNNStreamIO* output,
                                     const WynOutputInfo& outputInfo, bool createField,
                                     const WynWString& fieldName, const WynSignInfo& signInfo,
                                     const WynCertInfo& certInfo, WynSignDataType dataType,
                                     const WynWString* signingTime) const {
    return write(*this, &WynModule::makeDigSig, CallbackInput(input), output, outputInfo, createField,
                 fieldName, signInfo, certInfo, dataType, signingTime);
}

WynErrCode WynModuleLxNN::makeDigSig2(const char* input, int length, LxNNStreamIO* output,
                                      const WynOutputInfo& outputInfo, bool createField,
                                      const WynWString& fieldName, const WynSignInfo& signInfo,
                                      const WynCertInfo& certInfo, WynSignDataType dataType,
                                      const WynWString* signingTime) const {
    return write(*this, &WynModule::makeDigSig, CallbackInput(input, length), output, outputInfo, createField,
                 fieldName, signInfo, certInfo, dataType, signingTime);
}

WynErrCode WynModuleLxNN::getTarget(LxNNStreamIO* input, LxNNStreamIO* output, WynHashType hash, int version,
                                    const char* password, const WynCertInfo* key) const {
    return write(*this, &WynModule::getTarget, CallbackInput(input), output, hash, version, password, key);
}

WynErrCode WynModuleLxNN::getTarget2(const char* input, int length, LxNNStreamIO* output, WynHashType hash,
                                     int version, const char* password, const WynCertInfo* key) const {
    return write(*this, &WynModule::getTarget, CallbackInput(input, length), output, hash, version, password,
                 key);
}

WynErrCode WynModuleLxNN::makeEmbed(LxNNStreamIO* input, LxNNStreamIO* output, LxNNStreamIO* signature,
                                    const char* password, const WynCertInfo* key) const {
    return write(*this, &WynModule::makeEmbed, CallbackInput(input), output, CallbackInput(signature),
                 password, key);
}

WynErrCode WynModuleLxNN::makeEmbed2(const char* input, int length, LxNNStreamIO* output,
                                     const char* signature, int signatureLength, const char* password,
                                     const WynCertInfo* key) const {
    return write(*this, &WynModule::makeEmbed, CallbackInput(input, length), output,
                 CallbackInput(signature, signatureLength), password, key);
}

WynErrCode WynModuleLxNN::addTimeStamp(LxNNStreamIO* input, LxNNStreamIO* output, const WynSignInfo& signInfo,
                                       const char* password, const WynCertInfo* key) const {
    return write(*this, &WynModule::addTimeStamp, CallbackInput(input), output, signInfo, password, key);
}

WynErrCode WynModuleLxNN::addTimeStamp2(const char* input, int length, LxNNStreamIO* output,
                                        const WynSignInfo& signInfo, const char* password,
                                        const WynCertInfo* key) const {
    return write(*this, &WynModule::addTimeStamp, CallbackInput(input, length), output, signInfo, password,
                 key);
}

WynErrCode WynModuleLxNN::getSignData(LxNNStreamIO* input, LxNNStreamIO* output, int version,
                                      const char* password, const WynCertInfo* key) const {
    return write(*this, &WynModule::getSignData, CallbackInput(input), output, version, password, key);
}

WynErrCode WynModuleLxNN::getSignData2(const char* input, int length, LxNNStreamIO* output, int version,
                                       const char* password, const WynCertInfo* key) const {
    return write(*this, &WynModule::getSignData, CallbackInput(input, length), output, version, password,
                 key);
}

WynErrCode WynModuleLxNN::getSignCert(LxNNStreamIO* input, LxNNStreamIO* output, int version,
                                      const char* password, const WynCertInfo* key) const {
    return write(*this, &WynModule::getSignCert, CallbackInput(input), output, version, password, key);
}

WynErrCode WynModuleLxNN::getSignCert2(const char* input, int length, LxNNStreamIO* output, int version,
                                       const char* password, const WynCertInfo* key) const {
    return write(*this, &WynModule::getSignCert, CallbackInput(input, length), output, version, password,
                 key);
}

WynErrCode WynModuleLxNN::getTimeStampToken(LxNNStreamIO* input, LxNNStreamIO* output, int version,
                                            const char* password, const WynCertInfo* key) const {
    return write(*this, &WynModule::getTimeStampToken, CallbackInput(input), output, version, password, key);
}

WynErrCode WynModuleLxNN::getTimeStampToken2(const char* input, int length, LxNNStreamIO* output, int version,
                                             const char* password, const WynCertInfo* key) const {
    return write(*this, &WynModule::getTimeStampToken, CallbackInput(input, length), output, version,
                 password, key);
}

WynErrCode WynModuleLxNN::getTimeStampCert(LxNNStreamIO* input, LxNNStreamIO* output, int version,
                                           const char* password, const WynCertInfo* key) const {
    return write(*this, &WynModule::getTimeStampCert, CallbackInput(input), output, version, password, key);
}

WynErrCode WynModuleLxNN::getTimeStampCert2(const char* input, int length, LxNNStreamIO* output, int version,
                                            const char* password, const WynCertInfo* key) const {
    return write(*this, &WynModule::getTimeStampCert, CallbackInput(input, length), output, version, password,
                 key);
}

WynErrCode WynModuleLxNN::clearDigSig(LxNNStreamIO* input, LxNNStreamIO* output, int version,
                                      const char* password, const WynCertInfo* key) const {
    return write(*this, &WynModule::clearDigSig, CallbackInput(input), output, version, password, key);
}

WynErrCode WynModuleLxNN::clearDigSig2(const char* input, int length, LxNNStreamIO* output, int version,
                                       const char* password, const WynCertInfo* key) const {
    return write(*this, &WynModule::clearDigSig, CallbackInput(input, length), output, version, password,
                 key);
}

WynErrCode WynModuleLxNN::getDocVersionPdf(LxNNStreamIO* input, LxNNStreamIO* output, int version,
                                           const char* password, const WynCertInfo* key) const {
    return write(*this, &WynModule::getDocVersionPdf, CallbackInput(input), output, version, password, key);
}

WynErrCode WynModuleLxNN::getDocVersionPdf2(const char* input, int length, LxNNStreamIO* output, int version,
                                            const char* password, const WynCertInfo* key) const {
    return write(*this, &WynModule::getDocVersionPdf, CallbackInput(input, length), output, version, password,
                 key);
}

WynErrCode WynModuleLxNN::getFieldNames(LxNNStreamIO* input, WynNamesSet& names, const char* password,
                                        const WynCertInfo* key) const {
    return WynModule::getFieldNames(CallbackInput(input), names, password, key);
}

WynErrCode WynModuleLxNN::getFieldNames2(const char* input, int length, WynNamesSet& names,
                                         const char* password, const WynCertInfo* key) const {
    return WynModule::getFieldNames(CallbackInput(input, length), names, password, key);
}

WynErrCode WynModuleLxNN::getDigSigProfile(LxNNStreamIO* input, int fieldNumber, WynWString* profile,
                                           const char* password, const WynCertInfo* key) const {
    return WynModule::getDigSigProfile(CallbackInput(input), fieldNumber, profile, password, key);
}

WynErrCode WynModuleLxNN::getDigSigProfile2(const char* input, int length, int fieldNumber,
                                            WynWString* profile, const char* password,
                                            const WynCertInfo* key) const {
    return WynModule::getDigSigProfile(CallbackInput(input, length), fieldNumber, profile, password, key);
}

WynErrCode WynModuleLxNN::getDocVersion(LxNNStreamIO* input, const char* password,
                                        const WynCertInfo* key) const {
    return WynModule::getDocVersion(CallbackInput(input), password, key);
}

WynErrCode WynModuleLxNN::getDocVersion2(const char* input, int length, const char* password,
                                         const WynCertInfo* key) const {
    return WynModule::getDocVersion(CallbackInput(input, length), password, key);
}

WynErrCode WynModuleLxNN::getDocVersion(LxNNStreamIO* input, int fieldNumber, const char* password,
                                        const WynCertInfo* key) const {
    return WynModule::getDocVersion(CallbackInput(input), fieldNumber, password, key);
}

WynErrCode WynModuleLxNN::getDocVersion2(const char* input, int length, int fieldNumber, const char* password,
                                         const WynCertInfo* key) const {
    return WynModule::getDocVersion(CallbackInput(input, length), fieldNumber, password, key);
}

WynErrCode WynModuleLxNN::getFieldNum(LxNNStreamIO* input, int version, const char* password,
                                      const WynCertInfo* key) const {
    return WynModule::getFieldNum(CallbackInput(input), version, password, key);
}

WynErrCode WynModuleLxNN::getFieldNum2(const char* input, int length, int version, const char* password,
                                       const WynCertInfo* key) const {
    return WynModule::getFieldNum(CallbackInput(input, length), version, password, key);
}

WynErrCode WynModuleLxNN::getMdpPermission(LxNNStreamIO* input, int version, const char* password,
                                           const WynCertInfo* key) const {
    return WynModule::getMdpPermission(CallbackInput(input), version, password, key);
}

WynErrCode WynModuleLxNN::getMdpPermission2(const char* input, int length, int version, const char* password,
                                            const WynCertInfo* key) const {
    return WynModule::getMdpPermission(CallbackInput(input, length), version, password, key);
}

WynErrCode WynModuleLxNN::signatureCertNames(LxNNStreamIO* input, int version, WynCertNames& names,
                                             const char* password, const WynCertInfo* key) const {
    return WynModule::signatureCertNames(CallbackInput(input), version, names, password, key);
}

WynErrCode WynModuleLxNN::signatureCertNames2(const char* input, int length, int version, WynCertNames& names,
                                              const char* password, const WynCertInfo* key) const {
    return WynModule::signatureCertNames(CallbackInput(input, length), version, names, password, key);
}

WynErrCode WynModuleLxNN::signatureCertAltNames(LxNNStreamIO* input, int version, WynCertAltNames& names,
                                                const char* password, const WynCertInfo* key) const {
    return WynModule::signatureCertAltNames(CallbackInput(input), version, names, password, key);
}

WynErrCode WynModuleLxNN::signatureCertAltNames2(const char* input, int length, int version,
                                                 WynCertAltNames& names, const char* password,
                                                 const WynCertInfo* key) const {
    return WynModule::signatureCertAltNames(CallbackInput(input, length), version, names, password, key);
}

WynErrCode WynModuleLxNN::timestampCertNames(LxNNStreamIO* input, int version, WynCertNames& names,
                                             const char* password, const WynCertInfo* key) const {
    return WynModule::timestampCertNames(CallbackInput(input), version, names, password, key);
}

WynErrCode WynModuleLxNN::timestampCertNames2(const char* input, int length, int version, WynCertNames& names,
                                              const char* password, const WynCertInfo* key) const {
    return WynModule::timestampCertNames(CallbackInput(input, length), version, names, password, key);
}

WynErrCode WynModuleLxNN::timestampCertAltNames(LxNNStreamIO* input, int version, WynCertAltNames& names,
                                                const char* password, const WynCertInfo* key) const {
    return WynModule::timestampCertAltNames(CallbackInput(input), version, names, password, key);
}

WynErrCode WynModuleLxNN::timestampCertAltNames2(const char* input, int length, int version,
                                                 WynCertAltNames& names, const char* password,
                                                 const WynCertInfo* key) const {
    return WynModule::timestampCertAltNames(CallbackInput(input, length), version, names, password, key);
}

WynErrCode WynModuleLxNN::getCertImageNames(LxNNStreamIO* certificate, WynCertNames& names,
                                            WynCertAltNames& altNames) const {
    return WynModule::getCertImageNames(CallbackInput(certificate), names, altNames);
}

WynErrCode WynModuleLxNN::getCertImageNames2(const char* certificate, int length, WynCertNames& names,
                                             WynCertAltNames& altNames) const {
    return WynModule::getCertImageNames(CallbackInput(certificate, length), names, altNames);
}

WynVerifyResult WynModuleLxNN::signatureVerify(LxNNStreamIO* input, int version, const char* password,
                                               const WynCertInfo* key) const {
    return WynModule::signatureVerify(CallbackInput(input), version, password, key);
}

WynVerifyResult WynModuleLxNN::signatureVerify2(const char* input, int length, int version,
                                                const char* password, const WynCertInfo* key) const {
    return WynModule::signatureVerify(CallbackInput(input, length), version, password, key);
}

WynVerifyResult WynModuleLxNN::timestampVerify(LxNNStreamIO* input, int version, const char* password,
                                               const WynCertInfo* key) const {
    return WynModule::timestampVerify(CallbackInput(input), version, password, key);
}

WynVerifyResult WynModuleLxNN::timestampVerify2(const char* input, int length, int version,
                                                const char* password, const WynCertInfo* key) const {
    return WynModule::timestampVerify(CallbackInput(input, length), version, password, key);
}

WynVerifyResult WynModuleLxNN::allVerify(LxNNStreamIO* input, unsigned int flags, const char* password,
                                         const WynCertInfo* key) const {
    return WynModule::allVerify(CallbackInput(input), flags, password, key);
}

WynVerifyResult WynModuleLxNN::allVerify2(const char* input, int length, unsigned int flags,
                                          const char* password, const WynCertInfo* key) const {
    return WynModule::allVerify(CallbackInput(input, length), flags, password, key);
}

WynCertResult WynModuleLxNN::signatureCertVerify(LxNNStreamIO* input, int version, unsigned int flags,
                                                 const char* password, const WynCertInfo* key) const {
    return WynModule::signatureCertVerify(CallbackInput(input), version, flags, password, key);
}

WynCertResult WynModuleLxNN::signatureCertVerify2(const char* input, int length, int version,
                                                  unsigned int flags, const char* password,
                                                  const WynCertInfo* key) const {
    return WynModule::signatureCertVerify(CallbackInput(input, length), version, flags, password, key);
}

WynCertResult WynModuleLxNN::timestampCertVerify(LxNNStreamIO* input, int version, unsigned int flags,
                                                 const char* password, const WynCertInfo* key) const {
    return WynModule::timestampCertVerify(CallbackInput(input), version, flags, password, key);
}

WynCertResult WynModuleLxNN::timestampCertVerify2(const char* input, int length, int version,
                                                  unsigned int flags, const char* password,
                                                  const WynCertInfo* key) const {
    return WynModule::timestampCertVerify(CallbackInput(input, length), version, flags, password, key);
}

}  // namespace PdfDigSigSub
