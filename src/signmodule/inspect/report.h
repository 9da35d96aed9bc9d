#pragma once

#include <vector>

#include "signmodule/export.h"
#include "signmodule/inspect/documentInput.h"
#include "signmodule/records/names.h"
#include "signmodule/records/resultCodes.h"

namespace PdfDigSigSub {

// One signature field of a document.
struct SignatureFieldReport {
    enum State {
        UNREADABLE = -1,
        UNSIGNED = 0,
        SIGNED = 1,
        MODIFIED = 2,  // the document was changed after signing
        INVALID = 3,   // the signature doesn't fit the document
        UNJUDGED = 4,  // nobody can say whether the signature fits the document
    };

    WynWString name;  // "(no name)" for a field without one
    // The signature's place in the order of signing, counted from 1. It is 0 when the field has no signature
    // that can be read.
    int version = 0;
    State state = UNSIGNED;
    // The changes that a certified document still permits: 1 none, 2 filling in and signing, 3 annotations as
    // well. It is 0 for an ordinary signature.
    int permission = 0;

    // Only examine() finds out the verdicts and names below.
    WynVerifyResult signature = WYN_VERIFY_NONE;
    WynCertResult certificate = WYN_CERT_NONE;
    WynVerifyResult timeStamp = WYN_VERIFY_NONE;
    WynCertResult timeStampCertificate = WYN_CERT_NONE;
    WynCertNames signerNames, timeStamperNames;
};

// What examine() and listSignatures() find out about the signatures of a document.
struct DocumentReport {
    WynErrCode code = WYN_SUCCESS;             // a failure when the document could not be examined
    std::vector<SignatureFieldReport> fields;  // in the order of the form
    // Whether there is a signature that can't be read. Such a signature may be invalid.
    bool hasUnreadableSignature = false;

    // The fields whose `version` isn't 0, in the order of signing.
    SIGNMODULE_EXPORT std::vector<const SignatureFieldReport*> signatures() const;
};

// Both functions throw only std::bad_alloc.
SIGNMODULE_EXPORT DocumentReport examine(const InputPdf& pdf, const CertificateChecks& checks);
SIGNMODULE_EXPORT DocumentReport listSignatures(const InputPdf& pdf);

// A verdict in the words of WynModule::getErrorMessage().
SIGNMODULE_EXPORT WynWString textOf(WynVerifyResult verdict);
SIGNMODULE_EXPORT WynWString textOf(WynCertResult verdict);

}  // namespace PdfDigSigSub
