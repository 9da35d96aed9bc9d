// The time-stamp token of a signature. An RFC 3161 token is a SignedData of its own. Other tokens are
// bytes that only the library of a commercial service can read. A document time stamp is a signature that is
// itself an RFC 3161 token.

#include <ostream>

#include "digsign/certificates/PDFCertImpl.h"
#include "digsign/certificates/certificateDates.h"
#include "digsign/timestamps/vendorTokens.h"
#include "digsign/verification/PDFDigSignVerifyImpl.h"
#include "platform/asn1Values.h"
#include "platform/decodingCost.h"

namespace PDF_DigSign {

using PDF_Base::SignatureVerdict;
using PDF_Base::SignedData;
using PDF_Base::TimeStampVerdict;
using quillmark::TimeStampInfoOwner;

namespace {

enum TimeStampResult { VALID = 0, NOT_VALID = 1, OTHER_SIGNATURE = 2, NOT_CHECKED = 3 };

bool hasTimeStamp(const ParsedSignature& state) {
    return state.isSigned() && !state.value->timeStampToken.empty();
}

// The RFC 3161 token; null when there is no time stamp, or when only a vendor's library can read the time
// stamp.
SignedData* tokenOf(const ParsedSignature& state) {
    return state.isDocumentTimeStamp() ? state.value->data.get()
           : hasTimeStamp(state)       ? state.value->timeStamp.get()
                                       : nullptr;
}

TimeStampInfoOwner informationOf(const ParsedSignature& state) {
    const SignedData* const token = tokenOf(state);
    return token ? token->timeStampInformation() : nullptr;
}

TimeStampResult resultOf(SignatureVerdict verdict) {
    return verdict == SignatureVerdict::VALID     ? VALID
           : verdict == SignatureVerdict::INVALID ? NOT_VALID
                                                  : NOT_CHECKED;
}

TimeStampResult checkToken(SignedData& token, std::span<const unsigned char> signatureValue) {
    const TimeStampVerdict verdict = judgeTimeStamp(token, signatureValue);
    return verdict == TimeStampVerdict::VALID                  ? VALID
           : verdict == TimeStampVerdict::INVALID              ? NOT_VALID
           : verdict == TimeStampVerdict::OF_ANOTHER_SIGNATURE ? OTHER_SIGNATURE
                                                               : NOT_CHECKED;
}

// The token doesn't say which service made it, and the library of a service knows only the tokens of this
// service. So the installed libraries are asked one after the other.
TimeStampResult checkVendorToken(const TokenBytes& token, std::span<const unsigned char> signatureValue) {
    const TokenBytes value(signatureValue.begin(), signatureValue.end());
    return checkPfuToken(token, value) || checkAmanoToken(token, value) ? VALID
           : bindPfuLibrary() || bindAmanoLibrary()                     ? NOT_VALID
                                                                        : NOT_CHECKED;
}

}  // namespace

bool PDFDigSignVerify::getHasTimeStamp() const {
    return hasTimeStamp(impl_->state);
}

int PDFDigSignVerify::verifyTimeStamp() const {
    const ParsedSignature& state = impl_->state;
    if (!hasTimeStamp(state)) {
        return NOT_CHECKED;
    }
    if (state.isPfuSignature && !bindPfuLibrary()) {
        return NOT_VALID;
    }
    if (state.isDocumentTimeStamp()) {
        return resultOf(state.judge());
    }
    const auto signatureValue = state.value->data->signatureValue();
    return state.value->timeStamp ? checkToken(*state.value->timeStamp, signatureValue)
                                  : checkVendorToken(state.value->timeStampToken, signatureValue);
}

bool PDFDigSignVerify::getTimeStampToken(std::ostream& out) const {
    const ParsedSignature& state = impl_->state;
    return hasTimeStamp(state) && out.write(reinterpret_cast<const char*>(state.value->timeStampToken.data()),
                                            static_cast<std::streamsize>(state.value->timeStampToken.size()))
                                      .good();
}

std::string PDFDigSignVerify::getTimeStampDate() const {
    const ParsedSignature& state = impl_->state;
    std::string date;
    if (!hasTimeStamp(state)) {
        return date;
    }
    if (tokenOf(state)) {
        const TimeStampInfoOwner information = informationOf(state);
        return information ? dateText(TS_TST_INFO_get_time(information.get())) : date;
    }
    const TokenBytes& token = state.value->timeStampToken;
    const bool isRead = getPfuTokenTime(token, date) || getAmanoTokenTime(token, date);
    return isRead ? date : "";  // without a time, `date` may be the PFU library's message
}

std::string PDFDigSignVerify::getTimeStampType() const {
    const TimeStampInfoOwner information = informationOf(impl_->state);
    TS_MSG_IMPRINT* const imprint = information ? TS_TST_INFO_get_msg_imprint(information.get()) : nullptr;
    switch (quillmark::bytesOfAsn1(imprint ? TS_MSG_IMPRINT_get_msg(imprint) : nullptr).size()) {
        case 0:
            return {};
        case 20:
            return "SHA-1(160bit)";
        case 32:
            return "SHA-2(256bit)";
        case 48:
            return "SHA-2(384bit)";
        case 64:
            return "SHA-2(512bit)";
        default:
            return "UNKNOWN";
    }
}

bool PDFDigSignVerify::getTimeStampCerts(std::vector<PDFCert>& certificates) const {
    const ParsedSignature& state = impl_->state;
    if (!hasTimeStamp(state)) {
        return false;
    }
    if (SignedData* const token = tokenOf(state)) {
        return appendCertificates(
            *token, [this] { static_cast<void>(verifyTimeStamp()); }, certificates);
    }
    certificates.clear();
    const TokenBytes& token = state.value->timeStampToken;
    TokenBytes der;
    const auto getCertificate = getPfuTokenCert(token, 0, der) == 1 ? getPfuTokenCert : getAmanoTokenCert;
    for (int index = 0; getCertificate(token, index, der) == 1; ++index) {
        if (quillmark::X509Owner certificate =
                quillmark::certificateFrom({reinterpret_cast<const char*>(der.data()), der.size()})) {
            assign(certificates.emplace_back(), std::move(certificate));
        }
    }
    return !certificates.empty();
}

}  // namespace PDF_DigSign
