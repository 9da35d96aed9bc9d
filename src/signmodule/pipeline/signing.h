#pragma once

#include <iosfwd>
#include <optional>
#include <string>

#include "operations/values/dateInfo.h"
#include "signmodule/inspect/documentInput.h"

// Signing itself, and the steps of a signature that is made elsewhere. The functions are the workers of
// WynModuleImpl's operations; they return a result and let no exception out. WynModuleImpl flushes and tests
// the output after a success.
namespace PdfDigSigSub::signing {

struct Job {
    std::istream& input;
    std::ostream& output;
    const WynOutputInfo& outputInfo;
    int fieldCount = 0;  // fields to make
    const WynSigField* fields = nullptr;
    const WynWString* fieldName = nullptr;  // to sign
    const WynSignInfo* signInfo = nullptr;
    const WynCertInfo* certInfo = nullptr;

    int mode = -1;                  // -1 signs, a WynSignDataType makes a dummy signature
    CertificateChecks checks = {};  // of the signer, when it signs
    std::optional<QMPlexaCP::QmDateInfo> signingTime = {};  // none: now
    bool isPasswordStored = false;                          // the user's password comes from stored settings
    bool useExistingField = false;  // the named field, if it exists unsigned, instead of a new one
};

// `reason`: what exactly stood in the way, as an English sentence, when the code leaves that open. `warning`:
// what the page doesn't show of the signature that was made, and whether its time stamp is worth nothing
// here.
WynErrCode sign(const Job& job, std::string& reason, std::string& warning);

// Hands out what is to be signed. A version below 0 means the newest signature.
WynErrCode getTarget(const InputPdf& pdf, std::ostream& output, WynHashType hash, int version);
// Puts a signature into the document; only one by `signer`, when that holds a certificate. The warning says
// that the document names another person than the one who signed.
WynErrCode makeEmbed(const InputPdf& pdf, std::ostream& output, std::istream& signature,
                     const WynCertDefine& signer, std::string& reason, std::string& warning);
WynErrCode addTimeStamp(const InputPdf& pdf, std::ostream& output, const WynSignInfo& signInfo,
                        std::string& reason, std::string& warning);

}  // namespace PdfDigSigSub::signing
