#pragma once

// For the library's own sources.

#include <map>
#include <optional>
#include <string>

#include "operations/signing/digsignInfo.h"
#include "signmodule/inspect/certificateChain.h"
#include "signmodule/records/resultCodes.h"

namespace PdfDigSigSub {

// The verdicts on the signature in a field, on its time stamp, and on the certificates of both. Each function
// finds out its verdict at the first call, and returns the same verdict later.
class SignatureVerdicts {
public:
    // The document of `field` must stay open, and `checks` must exist, as long as this object is used.
    SignatureVerdicts(const QMPlexaCP::QmDigsignInfo& field, const CertificateChecks& checks)
        : field_(field), checks_(checks) {}

    WynVerifyResult signature();
    WynVerifyResult timeStamp();
    WynCertResult certificate();
    WynCertResult timeStampCertificate();
    // The four verdicts together. The first bad verdict decides, in this order: the signature, its
    // certificate, the time stamp, the time stamp's certificate. A good document time stamp gives
    // WYN_VERIFY_NONE, because no person has signed.
    WynVerifyResult all();

    // Whether the signature is invalid, and whether it can't be judged. In the field of a document time
    // stamp, the time stamp is judged instead.
    bool isInvalid() { return ownVerdict() == WYN_VERIFY_INVALID; }
    bool isUnjudged() { return ownVerdict() == WYN_VERIFY_ERROR; }

private:
    WynVerifyResult ownVerdict() { return field_.isDocumentTimeStamp() ? timeStamp() : signature(); }

    struct Authority {
        bool hasCertificate = false;
        bool wasInDate = false;  // the time of the stamp lies in the certificate's period of validity
        ChainState state = ChainState::EMPTY;
    };

    const Authority& authority();
    std::optional<std::string> timeStampedBy(ChainState state);
    WynCertResult certificateAt(const std::optional<std::string>& proven) const;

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
    // The key is the address of the signature in memory. Each entry keeps its signature there, so that no
    // other signature can get the same address.
    std::map<const void*, SignatureVerdicts> known_;
};

}  // namespace PdfDigSigSub
