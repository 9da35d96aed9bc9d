#pragma once

// For the library's own sources.

#include <map>
#include <optional>
#include <string>

#include "operations/signing/digsignInfo.h"
#include "signmodule/inspect/certificateChain.h"
#include "signmodule/records/resultCodes.h"

namespace PdfDigSigSub {

// The four questions about one signature field: its signature, its time stamp, and the certificates of both.
// Each is answered once, when it is first asked.
class SignatureVerdicts {
public:
    // The document of `field` must stay open; `checks` are borrowed.
    SignatureVerdicts(const QMPlexaCP::QmDigsignInfo& field, const CertificateChecks& checks)
        : field_(field), checks_(checks) {}

    WynVerifyResult signature();
    WynVerifyResult timeStamp();
    WynCertResult certificate();
    WynCertResult timeStampCertificate();
    // The verdict on all four questions together: the first one that fails decides. A good time stamp of the
    // document itself gives NONE, because no person has signed.
    WynVerifyResult all();

    // Whether the signature is invalid. In the field of a document time stamp, the time stamp is judged
    // instead.
    bool isInvalid() {
        return (field_.isDocumentTimeStamp() ? timeStamp() : signature()) == WYN_VERIFY_INVALID;
    }

private:
    struct Authority {
        bool hasCertificate = false;
        bool wasInDate = false;  // the certificate was in date when the authority stamped
        ChainState state = ChainState::EMPTY;
    };

    const Authority& authority();
    std::optional<std::string> provenTime();

    QMPlexaCP::QmDigsignInfo field_;
    const CertificateChecks& checks_;
    std::optional<WynVerifyResult> signature_, timeStamp_;
    std::optional<WynCertResult> certificate_, timeStampCertificate_;
    std::optional<Authority> authority_;
};

// The verdicts about the fields of one document. Several fields may name the same signature, which is judged
// only once.
class VerdictsByValue {
public:
    SignatureVerdicts& of(const QMPlexaCP::QmDigsignInfo& field, const CertificateChecks& checks);

private:
    // The verdicts by the identity of the signature. Each entry holds its signature, so that no other
    // signature can get the same identity.
    std::map<const void*, SignatureVerdicts> known_;
};

}  // namespace PdfDigSigSub
