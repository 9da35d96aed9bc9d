#pragma once

#include <iosfwd>

#include "bindings/facade/export.h"
#include "bindings/facade/values.h"

namespace PdfDigSigSub {
class WynModuleLxNN;
}

namespace PdfDigSig {

// Signs, time-stamps, inspects and verifies PDF documents. This class is for programs that are built with
// another C++ standard library than QuillMark, and therefore can't use PdfDigSigSub::WynModule.
// `signmodule/api/WynModule.h` tells what each operation does.
//
// An input is read from its beginning to its end, even when the stream has another position. It must be
// seekable. When a stream fails or throws, the operation fails, but throws nothing. When there was no memory
// for the module, every operation fails, usually with WYN_ERROR_NOT_INITIALIZED.
class WYNMODULE10H_EXPORT WynModule {
public:
    WynModule();
    WynModule(const WynModule& other);             // a new module without settings
    WynModule& operator=(const WynModule& other);  // changes nothing
    ~WynModule();

    WynWString getVersion() const;
    // Why the last operation failed, in the user's language. After a verification it is the verdict, such as
    // "Valid." After any other success it is empty.
    WynWString getErrorMessage() const;
    // getErrorReason() returns the exact reason why the last operation failed. getWarning() returns what the
    // user should know about the written document, such as that the input was cut off. Both texts are in
    // English, and mostly empty.
    WynWString getErrorReason() const;
    WynWString getWarning() const;

    // --- settings

    WynErrCode load();
    WynErrCode loadSetting(const WynWString& path);
    WynErrCode getSignNames(WynNamesSet& names) const;
    WynErrCode getCertNames(WynNamesSet& names) const;
    WynErrCode getOutputNames(WynNamesSet& names) const;
    WynWString getSignSelectName() const;
    WynWString getCertSelectName() const;
    WynWString getOutputSelectName() const;
    WynErrCode getSignInfo(const WynWString& name, WynSignInfo& info) const;
    WynErrCode getCertInfo(const WynWString& name, WynCertInfo& info) const;
    WynErrCode getOutputInfo(const WynWString& name, WynOutputInfo& info) const;
    unsigned int getDefaultCertFlag(bool verify) const;

    // --- sign

    WynErrCode addDigSig(std::istream& input, std::ostream& output, const WynOutputInfo& outputInfo,
                         int fieldCount, const WynSigField* fields, const WynWString* fieldName,
                         const WynSignInfo* signInfo, const WynCertInfo* certInfo, unsigned int flags) const;
    WynErrCode makeDigSig(std::istream& input, std::ostream& output, const WynOutputInfo& outputInfo,
                          bool createField, const WynWString& fieldName, const WynSignInfo& signInfo,
                          const WynCertInfo& certInfo, WynSignDataType dataType,
                          const WynWString* signingTime) const;
    WynErrCode getTarget(std::istream& input, std::ostream& output, WynHashType hash, int version,
                         const char* password, const WynCertInfo* key) const;
    WynErrCode makeEmbed(std::istream& input, std::ostream& output, std::istream& signature,
                         const char* password, const WynCertInfo* key) const;
    WynErrCode addTimeStamp(std::istream& input, std::ostream& output, const WynSignInfo& signInfo,
                            const char* password, const WynCertInfo* key) const;

    // --- extract

    WynErrCode getSignData(std::istream& input, std::ostream& output, int version, const char* password,
                           const WynCertInfo* key) const;
    WynErrCode getSignCert(std::istream& input, std::ostream& output, int version, const char* password,
                           const WynCertInfo* key) const;
    WynErrCode getTimeStampToken(std::istream& input, std::ostream& output, int version, const char* password,
                                 const WynCertInfo* key) const;
    WynErrCode getTimeStampCert(std::istream& input, std::ostream& output, int version, const char* password,
                                const WynCertInfo* key) const;
    WynErrCode clearDigSig(std::istream& input, std::ostream& output, int version, const char* password,
                           const WynCertInfo* key) const;
    WynErrCode getDocVersionPdf(std::istream& input, std::ostream& output, int version, const char* password,
                                const WynCertInfo* key) const;

    // --- inspect

    WynErrCode getFieldNames(std::istream& input, WynNamesSet& names, const char* password,
                             const WynCertInfo* key) const;
    WynErrCode getDigSigProfile(std::istream& input, int fieldNumber, WynWString* profile,
                                const char* password, const WynCertInfo* key) const;
    WynErrCode getDocVersion(std::istream& input, const char* password, const WynCertInfo* key) const;
    WynErrCode getDocVersion(std::istream& input, int fieldNumber, const char* password,
                             const WynCertInfo* key) const;
    WynErrCode getFieldNum(std::istream& input, int version, const char* password,
                           const WynCertInfo* key) const;
    WynErrCode getMdpPermission(std::istream& input, int version, const char* password,
                                const WynCertInfo* key) const;
    WynErrCode signatureCertNames(std::istream& input, int version, WynCertNames& names, const char* password,
                                  const WynCertInfo* key) const;
    WynErrCode signatureCertAltNames(std::istream& input, int version, WynCertAltNames& names,
                                     const char* password, const WynCertInfo* key) const;
    WynErrCode timestampCertNames(std::istream& input, int version, WynCertNames& names, const char* password,
                                  const WynCertInfo* key) const;
    WynErrCode timestampCertAltNames(std::istream& input, int version, WynCertAltNames& names,
                                     const char* password, const WynCertInfo* key) const;
    WynErrCode getCertImageNames(std::istream& certificate, WynCertNames& names,
                                 WynCertAltNames& altNames) const;

    // --- verify

    WynVerifyResult signatureVerify(std::istream& input, int version, const char* password,
                                    const WynCertInfo* key) const;
    WynVerifyResult timestampVerify(std::istream& input, int version, const char* password,
                                    const WynCertInfo* key) const;
    WynVerifyResult allVerify(std::istream& input, unsigned int flags, const char* password,
                              const WynCertInfo* key) const;
    WynCertResult signatureCertVerify(std::istream& input, int version, unsigned int flags,
                                      const char* password, const WynCertInfo* key) const;
    WynCertResult timestampCertVerify(std::istream& input, int version, unsigned int flags,
                                      const char* password, const WynCertInfo* key) const;

private:
    PdfDigSigSub::WynModuleLxNN* module_;  // owned; null when there was no memory for it
};

}  // namespace PdfDigSig
