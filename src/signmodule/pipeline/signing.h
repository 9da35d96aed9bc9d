#pragma once

#include <iosfwd>
#include <optional>
#include <string>

#include "operations/values/dateInfo.h"
#include "signmodule/inspect/documentInput.h"

// Signing itself, and the steps for a signature that is made elsewhere. WynModuleImpl's operations call these
// functions, and then check that the output was written. The functions return failures as results. Only a
// lack of memory is thrown, as std::bad_alloc.
namespace PdfDigSigSub::signing {

struct Job {
    std::istream& input;
    std::ostream& output;
    const WynOutputInfo& outputInfo;
    int fieldCount = 0;  // the number of fields to make
    const WynSigField* fields = nullptr;
    const WynWString* fieldName = nullptr;  // the field to sign; not needed when only one field is made
    const WynSignInfo* signInfo = nullptr;
    const WynCertInfo* certInfo = nullptr;

    // -1 signs. A value of WynSignDataType makes a dummy signature, and makeEmbed() later puts the real
    // signature in its place.
    int mode = -1;
    CertificateChecks checks = {};  // how the signer's certificate is checked before signing
    std::optional<QMPlexaCP::QmDateInfo> signingTime = {};  // empty for the present time
    bool isPasswordStored = false;                          // the user's password comes from stored settings
    // The output may open without the password that opens the input. When this is false, and `outputInfo` has
    // no user's password, the job refuses an unsigned document that has one.
    bool removesUserPassword = false;
    // If the field `fieldName` exists and isn't signed, the job uses this field, and doesn't make the field
    // that `signInfo` describes.
    bool useExistingField = false;
};

// Signs a document, makes fields in it, or only protects it. `reason` tells why that failed, as an English
// sentence, when the code alone doesn't tell it. `warning` tells what the user should know after a success,
// such as characters that the page can't show. `topic` tells what these sentences are about.
WynErrCode sign(const Job& job, std::string& reason, std::string& warning, Topic& topic);

// Writes what a signature has to sign: the bytes of the document that it covers. For the kinds
// /adbe.pkcs7.sha1 and /ETSI.RFC3161, writes the digest of these bytes instead, and `hash` chooses the
// digest. `version` is the number of the signature, counted from 1 in the order of signing. A number below 0
// means the newest signature.
WynErrCode getTarget(const InputPdf& pdf, std::ostream& output, WynHashType hash, int version);
// Puts a signature into the document. When `signer` holds a certificate, only a signature by its owner is
// accepted. The warning tells when the document names a person who isn't the signer.
WynErrCode makeEmbed(const InputPdf& pdf, std::ostream& output, std::istream& signature,
                     const WynCertDefine& signer, std::string& reason, std::string& warning);
WynErrCode addTimeStamp(const InputPdf& pdf, std::ostream& output, const WynSignInfo& signInfo,
                        std::string& reason, std::string& warning);

}  // namespace PdfDigSigSub::signing
