// Everybody can set his clock back, and a stolen key can sign with any date. So the signer's certificate is
// judged as of now. It is judged as of an earlier time only when a trusted time stamp proves that the
// signature existed then, and when the caller asks for this with WYN_VERIFY_DATE.

#include "signmodule/inspect/signatureVerdicts.h"

#include <algorithm>
#include <ctime>
#include <vector>

#include "digsign/certificates/certificateDates.h"
#include "digsign/trust/certificateEffort.h"
#include "platform/cryptoMemory.h"
#include "signmodule/records/parameters.h"

namespace PdfDigSigSub {

using QMPlexaCP::QmCertInfos;

namespace {

// Whether the date lies in the future. The clock of a signer may be an hour and five minutes ahead.
bool isInFuture(const std::string& date) {
    constexpr std::int64_t tolerance = 3900;
    return PDF_DigSign::instantOfDate(date.c_str()) > std::time(nullptr) + tolerance;
}

// Whether somebody can have signed at this time. The text begins with the year.
bool isTimeOfSigning(const std::string& date) {
    return date >= "1970" && !isInFuture(date);
}

// Turns the verdict on a certificate into a verdict on the whole signature.
WynVerifyResult verifyResultOf(WynCertResult result) {
    return result == WYN_CERT_VALID   ? WYN_VERIFY_VALID
           : result == WYN_CERT_ERROR ? WYN_VERIFY_ERROR
                                      : WYN_VERIFY_INVALID;
}

bool isGood(WynVerifyResult result) {
    return result == WYN_VERIFY_VALID || result == WYN_VERIFY_MODIFIED;
}

// A certificate proves nothing bad when those that would vouch for it couldn't be read.
WynCertResult judged(WynCertResult result, const PDF_DigSign::CertificateEffort& effort) {
    const bool mayLackIssuer =
        result == WYN_CERT_NO_CHAIN || result == WYN_CERT_UNTRUSTED || result == WYN_CERT_DATE;
    return mayLackIssuer && effort.lacksCertificates() ? WYN_CERT_ERROR : result;
}

// Returns the known answer. The first call finds the answer out.
template <typename Answer, typename Find>
Answer& once(std::optional<Answer>& known, Find&& find) {
    if (!known) {
        known = find();
    }
    return *known;
}

}  // namespace

WynVerifyResult SignatureVerdicts::signature() {
    return once(signature_, [&] {
        if (!field_.getHasSigDict() || field_.isDocumentTimeStamp()) {
            return WYN_VERIFY_NONE;
        }
        const quillmark::CryptoMemory memoryLeft;
        const bool canBeJudged = field_.canBeJudged();
        if (!canBeJudged || !field_.verifyDigsign()) {
            memoryLeft.throwIfShort();
            return canBeJudged ? WYN_VERIFY_INVALID : WYN_VERIFY_ERROR;
        }
        return field_.coversWholeInput() ? WYN_VERIFY_VALID : WYN_VERIFY_MODIFIED;
    });
}

WynVerifyResult SignatureVerdicts::timeStamp() {
    return once(timeStamp_, [&] {
        if (!field_.getHasSigDict() || !field_.getHasTimeStamp()) {
            return WYN_VERIFY_NONE;
        }
        const quillmark::CryptoMemory memoryLeft;
        const auto verdict = field_.verifyTimeStamp();
        if (verdict != QMPlexaCP::TIMESTAMP_VALID) {
            memoryLeft.throwIfShort();
        }
        switch (verdict) {
            case QMPlexaCP::TIMESTAMP_VALID:
                return field_.isDocumentTimeStamp() && !field_.coversWholeInput() ? WYN_VERIFY_MODIFIED
                                                                                  : WYN_VERIFY_VALID;
            case QMPlexaCP::TIMESTAMP_INVALID:
                return WYN_VERIFY_INVALID;
            case QMPlexaCP::TIMESTAMP_OF_ANOTHER_SIGNATURE:
                return WYN_VERIFY_TIME_STAMP_HASH;
            default:
                return WYN_VERIFY_ERROR;
        }
    });
}

const SignatureVerdicts::Authority& SignatureVerdicts::authority() {
    return once(authority_, [&] {
        Authority found;
        QmCertInfos certificates;
        found.hasCertificate = field_.getTimeStampCertInfos(certificates) && !certificates.empty();
        if (found.hasCertificate) {
            const std::string date = field_.getTimeStampDate();
            found.wasInDate = isInDate(certificates[0], date.c_str());
            found.state =
                examineChain(certificates[0], certificates, checks_, date.c_str(), ChainOf::TIME_STAMPER)
                    .state;
        }
        return found;
    });
}

// Returns the time of the signature's time stamp. Returns nothing when there is no time stamp, when it isn't
// valid, or when the certificates of its authority have another state.
std::optional<std::string> SignatureVerdicts::timeStampedBy(ChainState state) {
    const std::string time = field_.getTimeStampDate();
    const bool isFound = timeStamp() == WYN_VERIFY_VALID && !time.empty() && !isInFuture(time) &&
                         authority().wasInDate && authority().state == state;
    return isFound ? std::optional(time) : std::nullopt;
}

// Judges the signer's certificate as of the proven time. Without a proven time, the certificate is judged as
// of now, and must also have been valid when the signer claims to have signed.
WynCertResult SignatureVerdicts::certificateAt(const std::optional<std::string>& proven) const {
    const bool usesClaims = !proven && (checks_.flags & WYN_VERIFY_DATE);
    // The signer's program writes the time of signing into the document, and mostly into the signature, too.
    // Either may be missing or wrong: some programs write their local time into the document and call it UTC,
    // or always write the same date.
    std::vector<std::string> claimed = {field_.getSigDateStr(), field_.getSignedDate()};
    std::erase_if(claimed, [](const std::string& date) { return !isTimeOfSigning(date); });
    if (usesClaims && claimed.empty()) {
        return WYN_CERT_NO_SIGNING_TIME;
    }
    QmCertInfos certificates;
    if (!field_.getSignedCertInfos(certificates) || certificates.empty()) {
        return WYN_CERT_NO_CERTIFICATE;
    }
    const auto fits = [&](const std::string& date) { return isInDate(certificates[0], date.c_str()); };
    const char* const date = proven ? proven->c_str() : nullptr;
    ChainState state = usesClaims && std::ranges::none_of(claimed, fits)
                           ? ChainState::OUT_OF_DATE
                           : examineChain(certificates[0], certificates, checks_, date).state;
    if (state == ChainState::OUT_OF_DATE) {
        state = examineExpired(certificates[0], certificates, checks_);
    }
    return codesOf(state, checks_.flags).verifying;
}

WynCertResult SignatureVerdicts::certificate() {
    return once(certificate_, [&] {
        if (!field_.getHasSigDict() || field_.isDocumentTimeStamp()) {
            return WYN_CERT_NONE;
        }
        const auto isBad = [](WynCertResult result) {
            return result != WYN_CERT_VALID && result != WYN_CERT_REVOCATION_UNKNOWN;
        };
        const PDF_DigSign::CertificateEffort effort;
        const bool usesTime = checks_.flags & WYN_VERIFY_DATE;
        const WynCertResult verdict =
            judged(certificateAt(usesTime ? timeStampedBy(ChainState::TRUSTED) : std::nullopt), effort);
        if (!usesTime || !isBad(verdict)) {
            return verdict;
        }
        // When nobody tells whether the authority of the time stamp is revoked, the time stamp may still
        // prove that the signature is older than the fault.
        const auto stamped = timeStampedBy(ChainState::REVOCATION_UNKNOWN);
        return stamped && !isBad(certificateAt(stamped)) ? WYN_CERT_REVOCATION_UNKNOWN : verdict;
    });
}

WynCertResult SignatureVerdicts::timeStampCertificate() {
    return once(timeStampCertificate_, [&] {
        if (!field_.getHasSigDict() || !field_.getHasTimeStamp()) {
            return WYN_CERT_NONE;
        }
        const bool usesTime = checks_.flags & WYN_VERIFY_DATE;
        const std::string claimed = field_.getTimeStampDate();
        if (usesTime && (claimed.empty() || isInFuture(claimed))) {
            return WYN_CERT_NO_SIGNING_TIME;
        }
        if (!authority().hasCertificate) {
            return WYN_CERT_NO_CERTIFICATE;
        }
        const PDF_DigSign::CertificateEffort effort;
        return usesTime && !authority().wasInDate
                   ? WYN_CERT_DATE
                   : judged(codesOf(authority().state, checks_.flags).verifying, effort);
    });
}

WynVerifyResult SignatureVerdicts::all() {
    const WynVerifyResult result = signature();
    const bool isSigned = result != WYN_VERIFY_NONE;
    if (isSigned && !isGood(result)) {
        return result;
    }
    if (const WynVerifyResult signer = verifyResultOf(certificate()); isSigned && !isGood(signer)) {
        return signer;
    }
    if (timeStamp() == WYN_VERIFY_NONE) {
        return result;
    }
    if (!isGood(timeStamp())) {
        return timeStamp();
    }
    const WynVerifyResult stamper = verifyResultOf(timeStampCertificate());
    return isGood(stamper) ? result : stamper;
}

SignatureVerdicts& VerdictsByValue::of(const QMPlexaCP::QmDigsignInfo& field,
                                       const CertificateChecks& checks) {
    return known_.try_emplace(field.signatureIdentity(), field, checks).first->second;
}

}  // namespace PdfDigSigSub
