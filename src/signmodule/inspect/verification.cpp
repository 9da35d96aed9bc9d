#include "signmodule/inspect/verification.h"

#include <algorithm>
#include <set>

#include "signmodule/inspect/openedPdf.h"
#include "signmodule/inspect/signatureVerdicts.h"

namespace PdfDigSigSub::verification {

namespace {

constexpr InputFailures<WynVerifyResult> verifyFailures{WYN_VERIFY_ERROR, WYN_VERIFY_ERROR};
constexpr InputFailures<WynCertResult> certFailures{WYN_CERT_ERROR, WYN_CERT_ERROR};

// Returns the verdict that `ask` gives about a signature. `version` is the number of this signature, in the
// order of signing. A signature that cannot be read gives a failure, never the answer that there is no
// signature.
template <typename Result>
Result verdictOf(const InputPdf& pdf, int version, const CertificateChecks& checks,
                 const InputFailures<Result>& failures, Result (SignatureVerdicts::*ask)()) {
    return withPdf(pdf, failures, [&](OpenedPdf& opened) {
        if (!opened.find(version)) {
            const bool isSigned = opened.fieldNumber > 0 || opened.toolkit.hasUnreadableSignature();
            return isSigned ? failures.unreadable : Result(0);
        }
        return (SignatureVerdicts(opened.signature, checks).*ask)();
    });
}

}  // namespace

WynVerifyResult signatureVerify(const InputPdf& pdf, int version) {
    return verdictOf(pdf, version, {}, verifyFailures, &SignatureVerdicts::signature);
}

WynVerifyResult timestampVerify(const InputPdf& pdf, int version) {
    return verdictOf(pdf, version, {}, verifyFailures, &SignatureVerdicts::timeStamp);
}

WynCertResult signatureCertVerify(const InputPdf& pdf, int version, const CertificateChecks& checks) {
    return verdictOf(pdf, version, checks, certFailures, &SignatureVerdicts::certificate);
}

WynCertResult timestampCertVerify(const InputPdf& pdf, int version, const CertificateChecks& checks) {
    return verdictOf(pdf, version, checks, certFailures, &SignatureVerdicts::timeStampCertificate);
}

WynVerifyResult allVerify(const InputPdf& pdf, const CertificateChecks& checks) {
    return withPdf(pdf, verifyFailures, [&](OpenedPdf& opened) {
        if (opened.toolkit.hasUnreadableSignature()) {
            return WYN_VERIFY_ERROR;  // the signature that can't be read may be invalid
        }
        std::set<int> signedFields;
        for (int version = 1; version <= opened.toolkit.getMaxVer(); ++version) {
            signedFields.insert(opened.toolkit.getFieldNum(version));
        }
        WynVerifyResult result = WYN_VERIFY_NONE;
        VerdictsByValue verdicts;
        const int count = opened.toolkit.getFieldCount();
        for (int number = 1; number <= count; ++number) {
            // The fields in `signedFields` could be read when the document was opened. If one can't be read
            // now, the time limit for the document's signatures has been reached.
            const WynVerifyResult field = opened.readField(number)
                                              ? verdicts.of(opened.signature, checks).all()
                                          : signedFields.contains(number) ? WYN_VERIFY_ERROR
                                                                          : WYN_VERIFY_NONE;
            if (field != WYN_VERIFY_NONE && field != WYN_VERIFY_VALID && field != WYN_VERIFY_MODIFIED) {
                return field;
            }
            result = std::max(result, field);
        }
        return result;
    });
}

}  // namespace PdfDigSigSub::verification
