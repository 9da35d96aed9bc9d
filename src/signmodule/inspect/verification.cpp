#include "signmodule/inspect/verification.h"

#include <algorithm>
#include <ctime>

#include "digsign/certificates/certificateDates.h"
#include "signmodule/inspect/certificateChain.h"
#include "signmodule/inspect/openedPdf.h"

namespace PdfDigSigSub::verification {

using QMPlexaCP::QmCertInfos;
using QMPlexaCP::QmDigsignInfo;

namespace {

constexpr InputFailures<WynVerifyResult> verifyFailures{WYN_VERIFY_ERROR, WYN_VERIFY_ERROR};
constexpr InputFailures<WynCertResult> certFailures{WYN_CERT_ERROR, WYN_CERT_ERROR};

enum class Owner { SIGNER, TIME_STAMPER };

WynVerifyResult checkSignature(const QmDigsignInfo& signature) {
    if (!signature.getHasSigDict()) {
        return WYN_VERIFY_NONE;
    }
    if (!signature.verifyDigsign()) {
        return WYN_VERIFY_INVALID;
    }
    return signature.coversWholeInput() ? WYN_VERIFY_VALID : WYN_VERIFY_MODIFIED;
}

WynVerifyResult checkTimeStamp(QmDigsignInfo& signature) {
    if (!signature.getHasSigDict() || !signature.getHasTimeStamp()) {
        return WYN_VERIFY_NONE;
    }
    switch (signature.verifyTimeStamp()) {
        case QMPlexaCP::TIMESTAMP_VALID:
            return WYN_VERIFY_VALID;
        case QMPlexaCP::TIMESTAMP_INVALID:
            return WYN_VERIFY_INVALID;
        case QMPlexaCP::TIMESTAMP_OF_ANOTHER_SIGNATURE:
            return WYN_VERIFY_TIME_STAMP_HASH;
        default:
            return WYN_VERIFY_ERROR;
    }
}

// The clock of a signer may be an hour and five minutes ahead.
bool isInFuture(const std::string& date) {
    constexpr std::int64_t tolerance = 3900;
    return PDF_DigSign::instantOfDate(date.c_str()) > std::time(nullptr) + tolerance;
}

// Empty when there is none.
std::string signingTime(const QmDigsignInfo& signature, Owner owner) {
    std::string time = signature.getTimeStampDate();
    if (time.empty() && owner == Owner::SIGNER) {
        time = signature.getSigDateStr();
        if (time.empty()) {
            time = signature.getSignedDate();
        }
    }
    return time;
}

WynCertResult checkChain(const QmCertInfos& certificates, const CertificateChecks& checks, const char* date) {
    switch (examineChain(certificates[0], certificates, checks, date)) {
        case ChainState::TRUSTED:
            return WYN_CERT_VALID;
        case ChainState::UNTRUSTED:
            return checks.flags & WYN_VERIFY_TRUST ? WYN_CERT_UNTRUSTED : WYN_CERT_VALID;
        case ChainState::OUT_OF_DATE:
            return WYN_CERT_DATE;
        case ChainState::REVOKED_CRL:
            return WYN_CERT_REVOKED_CRL;
        case ChainState::REVOKED_OCSP:
            return WYN_CERT_REVOKED_OCSP;
        case ChainState::REVOCATION_UNKNOWN:
            return WYN_CERT_REVOCATION_UNKNOWN;
        case ChainState::EMPTY:
        case ChainState::BROKEN:
            break;
    }
    return WYN_CERT_NO_CHAIN;
}

WynCertResult checkCertificate(const QmDigsignInfo& signature, Owner owner, const CertificateChecks& checks) {
    if (!signature.getHasSigDict() || (owner == Owner::TIME_STAMPER && !signature.getHasTimeStamp())) {
        return WYN_CERT_NONE;
    }
    std::string date;
    if (checks.flags & WYN_VERIFY_DATE) {
        date = signingTime(signature, owner);
        if (date.empty() || isInFuture(date)) {
            return WYN_CERT_NO_SIGNING_TIME;
        }
    }
    QmCertInfos certificates;
    const bool hasCertificates = owner == Owner::SIGNER ? signature.getSignedCertInfos(certificates)
                                                        : signature.getTimeStampCertInfos(certificates);
    if (!hasCertificates || certificates.empty()) {
        return WYN_CERT_NO_CERTIFICATE;
    }
    if (!isInDate(certificates[0])) {  // an expired certificate doesn't count, whenever it signed
        return WYN_CERT_DATE;
    }
    return checkChain(certificates, checks, date.empty() ? nullptr : date.c_str());
}

// A certificate is judged in the terms of the whole signature.
WynVerifyResult verifyResultOf(WynCertResult result) {
    return result == WYN_CERT_VALID   ? WYN_VERIFY_VALID
           : result == WYN_CERT_ERROR ? WYN_VERIFY_ERROR
                                      : WYN_VERIFY_INVALID;
}

// Signature, its certificate, time stamp, its certificate: the first that fails decides.
WynVerifyResult checkAll(QmDigsignInfo& signature, const CertificateChecks& checks) {
    const WynVerifyResult result = checkSignature(signature);
    if (result != WYN_VERIFY_VALID && result != WYN_VERIFY_MODIFIED) {
        return result;
    }
    const WynVerifyResult signer = verifyResultOf(checkCertificate(signature, Owner::SIGNER, checks));
    if (signer != WYN_VERIFY_VALID) {
        return signer;
    }
    const WynVerifyResult timeStamp = checkTimeStamp(signature);
    if (timeStamp != WYN_VERIFY_VALID) {
        return timeStamp == WYN_VERIFY_NONE ? result : timeStamp;
    }
    const WynVerifyResult authority =
        verifyResultOf(checkCertificate(signature, Owner::TIME_STAMPER, checks));
    return authority == WYN_VERIFY_VALID ? result : authority;
}

}  // namespace

WynVerifyResult signatureVerify(const InputPdf& pdf, int version) {
    return withSignature(pdf, version, verifyFailures, WYN_VERIFY_NONE,
                         [](OpenedPdf& opened) { return checkSignature(opened.signature); });
}

WynVerifyResult timestampVerify(const InputPdf& pdf, int version) {
    return withSignature(pdf, version, verifyFailures, WYN_VERIFY_NONE,
                         [](OpenedPdf& opened) { return checkTimeStamp(opened.signature); });
}

WynCertResult signatureCertVerify(const InputPdf& pdf, int version, const CertificateChecks& checks) {
    return withSignature(pdf, version, certFailures, WYN_CERT_NONE, [&](OpenedPdf& opened) {
        return checkCertificate(opened.signature, Owner::SIGNER, checks);
    });
}

WynCertResult timestampCertVerify(const InputPdf& pdf, int version, const CertificateChecks& checks) {
    return withSignature(pdf, version, certFailures, WYN_CERT_NONE, [&](OpenedPdf& opened) {
        return checkCertificate(opened.signature, Owner::TIME_STAMPER, checks);
    });
}

WynVerifyResult allVerify(const InputPdf& pdf, const CertificateChecks& checks) {
    return withPdf(pdf, verifyFailures, [&](OpenedPdf& opened) {
        if (opened.toolkit.hasUnreadableSignature()) {
            return WYN_VERIFY_ERROR;  // it may be as broken as can be
        }
        WynVerifyResult result = WYN_VERIFY_NONE;
        const int count = opened.toolkit.getFieldCount();
        for (int number = 1; number <= count; ++number) {
            const WynVerifyResult field =
                opened.readField(number) ? checkAll(opened.signature, checks) : WYN_VERIFY_NONE;
            if (field != WYN_VERIFY_NONE && field != WYN_VERIFY_VALID && field != WYN_VERIFY_MODIFIED) {
                return field;
            }
            result = std::max(result, field);
        }
        return result;
    });
}

}  // namespace PdfDigSigSub::verification
