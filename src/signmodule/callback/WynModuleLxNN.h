#pragma once

#include "signmodule/api/WynModule.h"
#include "signmodule/callback/LxNNStreamIO.h"

namespace PdfDigSigSub {

// WynModule for callers that were built with another C++ standard library, and so can't pass their
// std::istream to this library. Input documents come by callback, or as bytes in the functions whose names
// end in 2. Output documents go to a callback. The operations are those of WynModule. When an operation
// succeeds, its output has received everything.
class SIGNMODULE_EXPORT WynModuleLxNN : public WynModule {
public:
    static bool isJapaneseSub();  // whether messages are in Japanese

    // These functions tell in English sentences why exactly the last operation failed, and what the user
    // should know about the document that this operation wrote. Both texts are often empty.
    WynWString getErrorReason() const;
    WynWString getWarning() const;

    // Call this function when an operation has succeeded, but you then can't store its output, for example
    // because the disk is full. The operation then counts as failed. Returns the code of this failure.
    WynErrCode outputFailed() const;

    WynErrCode addDigSig(LxNNStreamIO* input, LxNNStreamIO* output, const WynOutputInfo& outputInfo,
                         int fieldCount, const WynSigField* fields, const WynWString* fieldName,
                         const WynSignInfo* signInfo, const WynCertInfo* certInfo, unsigned int flags) const;
    WynErrCode addDigSig2(const char* input, int length, LxNNStreamIO* output,
                          const WynOutputInfo& outputInfo, int fieldCount, const WynSigField* fields,
                          const WynWString* fieldName, const WynSignInfo* signInfo,
                          const WynCertInfo* certInfo, unsigned int flags) const;
    WynErrCode makeDigSig(LxNNStreamIO* input, LxNNStreamIO* output, const WynOutputInfo& outputInfo,
                          bool createField, const WynWString& fieldName, const WynSignInfo& signInfo,
                          const WynCertInfo& certInfo, WynSignDataType dataType,
                          const WynWString* signingTime) const;
    WynErrCode makeDigSig2(const char* input, int length, LxNNStreamIO* output,
                           const WynOutputInfo& outputInfo, bool createField, const WynWString& fieldName,
                           const WynSignInfo& signInfo, const WynCertInfo& certInfo, WynSignDataType dataType,
                           const WynWString* signingTime) const;
    WynErrCode getTarget(LxNNStreamIO* input, LxNNStreamIO* output, WynHashType hash, int version,
                         const char* password, const WynCertInfo* key) const;
    WynErrCode getTarget2(const char* input, int length, LxNNStreamIO* output, WynHashType hash, int version,
                          const char* password, const WynCertInfo* key) const;
    WynErrCode makeEmbed(LxNNStreamIO* input, LxNNStreamIO* output, LxNNStreamIO* signature,
                         const char* password, const WynCertInfo* key) const;
    WynErrCode makeEmbed2(const char* input, int length, LxNNStreamIO* output, const char* signature,
                          int signatureLength, const char* password, const WynCertInfo* key) const;
    WynErrCode addTimeStamp(LxNNStreamIO* input, LxNNStreamIO* output, const WynSignInfo& signInfo,
                            const char* password, const WynCertInfo* key) const;
    WynErrCode addTimeStamp2(const char* input, int length, LxNNStreamIO* output, const WynSignInfo& signInfo,
                             const char* password, const WynCertInfo* key) const;
    WynErrCode getSignData(LxNNStreamIO* input, LxNNStreamIO* output, int version, const char* password,
                           const WynCertInfo* key) const;
    WynErrCode getSignData2(const char* input, int length, LxNNStreamIO* output, int version,
                            const char* password, const WynCertInfo* key) const;
    WynErrCode getSignCert(LxNNStreamIO* input, LxNNStreamIO* output, int version, const char* password,
                           const WynCertInfo* key) const;
    WynErrCode getSignCert2(const char* input, int length, LxNNStreamIO* output, int version,
                            const char* password, const WynCertInfo* key) const;
    WynErrCode getTimeStampToken(LxNNStreamIO* input, LxNNStreamIO* output, int version, const char* password,
                                 const WynCertInfo* key) const;
    WynErrCode getTimeStampToken2(const char* input, int length, LxNNStreamIO* output, int version,
                                  const char* password, const WynCertInfo* key) const;
    WynErrCode getTimeStampCert(LxNNStreamIO* input, LxNNStreamIO* output, int version, const char* password,
                                const WynCertInfo* key) const;
    WynErrCode getTimeStampCert2(const char* input, int length, LxNNStreamIO* output, int version,
                                 const char* password, const WynCertInfo* key) const;
    WynErrCode clearDigSig(LxNNStreamIO* input, LxNNStreamIO* output, int version, const char* password,
                           const WynCertInfo* key) const;
    WynErrCode clearDigSig2(const char* input, int length, LxNNStreamIO* output, int version,
                            const char* password, const WynCertInfo* key) const;
    WynErrCode getDocVersionPdf(LxNNStreamIO* input, LxNNStreamIO* output, int version, const char* password,
                                const WynCertInfo* key) const;
    WynErrCode getDocVersionPdf2(const char* input, int length, LxNNStreamIO* output, int version,
                                 const char* password, const WynCertInfo* key) const;
    WynErrCode getFieldNames(LxNNStreamIO* input, WynNamesSet& names, const char* password,
                             const WynCertInfo* key) const;
    WynErrCode getFieldNames2(const char* input, int length, WynNamesSet& names, const char* password,
                              const WynCertInfo* key) const;
    WynErrCode getDigSigProfile(LxNNStreamIO* input, int fieldNumber, WynWString* profile,
                                const char* password, const WynCertInfo* key) const;
    WynErrCode getDigSigProfile2(const char* input, int length, int fieldNumber, WynWString* profile,
                                 const char* password, const WynCertInfo* key) const;
    WynErrCode getDocVersion(LxNNStreamIO* input, const char* password, const WynCertInfo* key) const;
    WynErrCode getDocVersion2(const char* input, int length, const char* password,
                              const WynCertInfo* key) const;
    WynErrCode getDocVersion(LxNNStreamIO* input, int fieldNumber, const char* password,
                             const WynCertInfo* key) const;
    WynErrCode getDocVersion2(const char* input, int length, int fieldNumber, const char* password,
                              const WynCertInfo* key) const;
    WynErrCode getFieldNum(LxNNStreamIO* input, int version, const char* password,
                           const WynCertInfo* key) const;
    WynErrCode getFieldNum2(const char* input, int length, int version, const char* password,
                            const WynCertInfo* key) const;
    WynErrCode getMdpPermission(LxNNStreamIO* input, int version, const char* password,
                                const WynCertInfo* key) const;
    WynErrCode getMdpPermission2(const char* input, int length, int version, const char* password,
                                 const WynCertInfo* key) const;
    WynErrCode signatureCertNames(LxNNStreamIO* input, int version, WynCertNames& names, const char* password,
                                  const WynCertInfo* key) const;
    WynErrCode signatureCertNames2(const char* input, int length, int version, WynCertNames& names,
                                   const char* password, const WynCertInfo* key) const;
    WynErrCode signatureCertAltNames(LxNNStreamIO* input, int version, WynCertAltNames& names,
                                     const char* password, const WynCertInfo* key) const;
    WynErrCode signatureCertAltNames2(const char* input, int length, int version, WynCertAltNames& names,
                                      const char* password, const WynCertInfo* key) const;
    WynErrCode timestampCertNames(LxNNStreamIO* input, int version, WynCertNames& names, const char* password,
                                  const WynCertInfo* key) const;
    WynErrCode timestampCertNames2(const char* input, int length, int version, WynCertNames& names,
                                   const char* password, const WynCertInfo* key) const;
    WynErrCode timestampCertAltNames(LxNNStreamIO* input, int version, WynCertAltNames& names,
                                     const char* password, const WynCertInfo* key) const;
    WynErrCode timestampCertAltNames2(const char* input, int length, int version, WynCertAltNames& names,
                                      const char* password, const WynCertInfo* key) const;
    WynErrCode getCertImageNames(LxNNStreamIO* certificate, WynCertNames& names,
                                 WynCertAltNames& altNames) const;
    WynErrCode getCertImageNames2(const char* certificate, int length, WynCertNames& names,
                                  WynCertAltNames& altNames) const;
    WynVerifyResult signatureVerify(LxNNStreamIO* input, int version, const char* password,
                                    const WynCertInfo* key) const;
    WynVerifyResult signatureVerify2(const char* input, int length, int version, const char* password,
                                     const WynCertInfo* key) const;
    WynVerifyResult timestampVerify(LxNNStreamIO* input, int version, const char* password,
                                    const WynCertInfo* key) const;
    WynVerifyResult timestampVerify2(const char* input, int length, int version, const char* password,
                                     const WynCertInfo* key) const;
    WynVerifyResult allVerify(LxNNStreamIO* input, unsigned int flags, const char* password,
                              const WynCertInfo* key) const;
    WynVerifyResult allVerify2(const char* input, int length, unsigned int flags, const char* password,
                               const WynCertInfo* key) const;
    WynCertResult signatureCertVerify(LxNNStreamIO* input, int version, unsigned int flags,
                                      const char* password, const WynCertInfo* key) const;
    WynCertResult signatureCertVerify2(const char* input, int length, int version, unsigned int flags,
                                       const char* password, const WynCertInfo* key) const;
    WynCertResult timestampCertVerify(LxNNStreamIO* input, int version, unsigned int flags,
                                      const char* password, const WynCertInfo* key) const;
    WynCertResult timestampCertVerify2(const char* input, int length, int version, unsigned int flags,
                                       const char* password, const WynCertInfo* key) const;
};

}  // namespace PdfDigSigSub
