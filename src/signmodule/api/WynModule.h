#pragma once

#include <iosfwd>

#include "signmodule/export.h"
#include "signmodule/inspect/report.h"
#include "signmodule/records/names.h"
#include "signmodule/records/parameters.h"
#include "signmodule/records/resultCodes.h"
#include "signmodule/records/settingValues.h"

namespace PdfDigSigSub {

class WynModuleImpl;

// Signs, time-stamps, inspects and verifies PDF documents. Load the user's settings, get the settings that
// you need by their names, and pass them to an operation:
//
//     WynModule module;
//     WynSignInfo sign;
//     ...
//     if (module.load() != WYN_SUCCESS ||
//         module.getSignInfo(module.getSignSelectName(), sign) != WYN_SUCCESS || ...) {
//         return report(module.getErrorMessage());
//     }
//     if (module.addDigSig(input, output, security, 0, nullptr, nullptr, &sign, &certificate,
//                          WYN_VERIFY_STORED) != WYN_SUCCESS) {
//         report(module.getErrorMessage());
//     }
//
// Inputs are streams that support seeking. After a failure, discard what the output has received. `password`
// and `key` open a protected input; both may be null. `password` is in the encoding that
// quillmark::narrowEncoding() names. `key` names a certificate of the user's store by its fingerprint.
// QMPlexaCP::QmWindowsStore::importP12File() puts a certificate there. Versions are the numbers of the
// signatures; the oldest has version 1. Field numbers also begin with 1, in the order of the form. No
// operation throws. Any number of threads may call const operations of one module at the same time. Load the
// settings before that.
class SIGNMODULE_EXPORT WynModule {
public:
    WynModule();
    WynModule(const WynModule& other);
    WynModule& operator=(const WynModule& other);
    ~WynModule();

    WynWString getVersion() const;
    // Why the last operation failed, in the user's language; empty after a success. When the operation
    // returned a verdict, this is the verdict in words, such as "Valid." WynModuleImpl::getErrorReason()
    // tells more, such as which file can't be read. Ask in the thread that called the operation: each thread
    // reads the message of its own last operation. A thread that has called none since it loaded the settings
    // reads that of the operation that ended last in any thread. So does the thread that has made this
    // object, when it asks again, unless other threads read their own.
    WynWString getErrorMessage() const;

    // --- settings. When the file is missing or damaged, there is one default setting of each kind. After a
    // damaged file, all operations that write fail with WYN_ERROR_LOAD_SETTINGS until settings can be loaded:
    // their output could lack the protection that the file asks for. When the user can't get to the settings
    // in his own home, load() succeeds, but signing and protecting fail in the same way. Use WynModuleImpl to
    // change the settings; its save() writes the file.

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
    // Returns the stored WynVerifyFlags: those for verifying when `verify` is true, otherwise those for
    // signing.
    unsigned int getDefaultCertFlag(bool verify) const;

    // --- sign. Null pointers mean "none"; flags are WynVerifyFlags for the signer's certificate.

    // Makes the fields, signs the field `fieldName`, and applies the output setting. When `fieldCount` is 0
    // and `signInfo.sigField` has a name, this field is made. When only one field is made, it is signed even
    // without `fieldName`. Nothing is signed when `signInfo` is null or its signType is 0. Otherwise, signing
    // needs `certInfo` and a field to sign. When only one of them is missing, the call fails. When both are
    // missing, nothing is signed.
    WynErrCode addDigSig(std::istream& input, std::ostream& output, const WynOutputInfo& outputInfo,
                         int fieldCount, const WynSigField* fields, const WynWString* fieldName,
                         const WynSignInfo* signInfo, const WynCertInfo* certInfo, unsigned int flags) const;
    // A signature that is made elsewhere takes three steps: makeDigSig() writes the document with room for
    // it, getTarget() gives what is to be signed, makeEmbed() puts the finished signature in.
    //
    // makeDigSig() first makes the field `signInfo.sigField`, if that has a name. The signature's place is
    // then the field `fieldName` or, without `fieldName`, the new field. When `createField` is false, and the
    // field `fieldName` exists and isn't signed, no field is made. The signing time is YYYYMMDDHHMMSSZ, or
    // the present time when it is null or empty.
    //
    // getTarget() gives the bytes to be signed. When the document was prepared for WYN_DATA_PKCS7_SHA1 or
    // WYN_DATA_TIME_STAMP, it gives the digest of these bytes instead. For WYN_DATA_PKCS7_SHA1, `hash` must
    // be WYN_HASH_SHA1: otherwise this module calls the signature valid, but viewers report that the digest
    // doesn't match. A version below 0 is the newest signature.
    //
    // makeEmbed() takes a valid signature of this document, whoever made it. To take one person's signature
    // only, first call WynModuleImpl::getWynModuleImplPtr(module)->expectSigner(). Or ask getSignCert() who
    // has signed, and compare its certificate with the one that you expect.
    WynErrCode makeDigSig(std::istream& input, std::ostream& output, const WynOutputInfo& outputInfo,
                          bool createField, const WynWString& fieldName, const WynSignInfo& signInfo,
                          const WynCertInfo& certInfo, WynSignDataType dataType,
                          const WynWString* signingTime) const;
    WynErrCode getTarget(std::istream& input, std::ostream& output, WynHashType hash, int version,
                         const char* password, const WynCertInfo* key) const;
    WynErrCode makeEmbed(std::istream& input, std::ostream& output, std::istream& signature,
                         const char* password, const WynCertInfo* key) const;
    // Adds a time stamp to the newest signature, from the server that `signInfo` names.
    WynErrCode addTimeStamp(std::istream& input, std::ostream& output, const WynSignInfo& signInfo,
                            const char* password, const WynCertInfo* key) const;

    // --- extract. A version below 0 is the newest signature.

    WynErrCode getSignData(std::istream& input, std::ostream& output, int version, const char* password,
                           const WynCertInfo* key) const;
    WynErrCode getSignCert(std::istream& input, std::ostream& output, int version, const char* password,
                           const WynCertInfo* key) const;
    WynErrCode getTimeStampToken(std::istream& input, std::ostream& output, int version, const char* password,
                                 const WynCertInfo* key) const;
    WynErrCode getTimeStampCert(std::istream& input, std::ostream& output, int version, const char* password,
                                const WynCertInfo* key) const;
    // Writes the document without the signature of this version. Here a version below 1 means the oldest
    // signature, not the newest.
    WynErrCode clearDigSig(std::istream& input, std::ostream& output, int version, const char* password,
                           const WynCertInfo* key) const;
    // Writes the document as it was when the signature of this version was made. Fails when this signature is
    // invalid. Here, too, a version below 1 means the oldest signature.
    WynErrCode getDocVersionPdf(std::istream& input, std::ostream& output, int version, const char* password,
                                const WynCertInfo* key) const;

    // --- inspect. Functions that find out a number return it in place of WYN_SUCCESS. A version below 1
    // means the oldest signature.

    WynErrCode getFieldNames(std::istream& input, WynNamesSet& names, const char* password,
                             const WynCertInfo* key) const;
    // Returns 0 for a field that isn't signed, 1 for a signed field, and 2 if the document was changed later,
    // or if the signature is invalid or can't be judged. `profile`, unless null, gets a report with one item
    // per line.
    WynErrCode getDigSigProfile(std::istream& input, int fieldNumber, WynWString* profile,
                                const char* password, const WynCertInfo* key) const;
    // Without `fieldNumber`, returns the number of signatures that can be read. With `fieldNumber`, returns
    // the version of the signature in this field, or 0 when the field has no signature that can be read.
    WynErrCode getDocVersion(std::istream& input, const char* password, const WynCertInfo* key) const;
    WynErrCode getDocVersion(std::istream& input, int fieldNumber, const char* password,
                             const WynCertInfo* key) const;
    WynErrCode getFieldNum(std::istream& input, int version, const char* password,
                           const WynCertInfo* key) const;
    // Returns what may change after a certification: 1 nothing, 2 forms, 3 also annotations. Returns 0 for an
    // ordinary signature.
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
    // Reads the names from a certificate file, not from a document.
    WynErrCode getCertImageNames(std::istream& certificate, WynCertNames& names,
                                 WynCertAltNames& altNames) const;

    // --- verify. Flags are WynVerifyFlags. A version below 1 means the oldest signature.

    // examine() and listSignatures() report on all signature fields, and open the document only once.
    // listSignatures() finds out whether a signature fits the document, but it checks no certificates.
    DocumentReport examine(std::istream& input, unsigned int flags, const char* password,
                           const WynCertInfo* key) const;
    DocumentReport listSignatures(std::istream& input, const char* password, const WynCertInfo* key) const;

    WynVerifyResult signatureVerify(std::istream& input, int version, const char* password,
                                    const WynCertInfo* key) const;
    WynVerifyResult timestampVerify(std::istream& input, int version, const char* password,
                                    const WynCertInfo* key) const;
    // Verifies the signatures, their time stamps and the certificates of both. Returns the first bad verdict.
    // It is WYN_VERIFY_INVALID also for a sound signature whose certificate isn't good. Callers rely on it.
    // When there is none, the result is WYN_VERIFY_MODIFIED if anything was added to the document after a
    // signature, even another signature. Otherwise it is WYN_VERIFY_VALID, or WYN_VERIFY_NONE if nobody has
    // signed the document.
    WynVerifyResult allVerify(std::istream& input, unsigned int flags, const char* password,
                              const WynCertInfo* key) const;
    WynCertResult signatureCertVerify(std::istream& input, int version, unsigned int flags,
                                      const char* password, const WynCertInfo* key) const;
    WynCertResult timestampCertVerify(std::istream& input, int version, unsigned int flags,
                                      const char* password, const WynCertInfo* key) const;

private:
    friend class WynModuleImpl;
    WynModuleImpl* impl;  // owned; null when there was no memory for it
};

}  // namespace PdfDigSigSub
