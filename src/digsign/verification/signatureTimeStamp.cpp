// The time-stamp token in a signature: an RFC 3161 token, which is a SignedData of its own, or bytes that
// only the library of a commercial service can read.

#include <ostream>

#include "digsign/certificates/PDFCertImpl.h"
#include "digsign/certificates/certificateDates.h"
#include "digsign/timestamps/vendorTokens.h"
#include "digsign/verification/PDFDigSignVerifyImpl.h"
#include "digsign/verification/signedData.h"
#include "pdfbase/signature/pkcsio.h"
#include "platform/asn1Values.h"
#include "platform/digest.h"

namespace PDF_DigSign {

using quillmark::bytesOfAsn1;
using quillmark::TimeStampInfoOwner;

namespace {

enum TimeStampResult { VALID = 0, NOT_VALID = 1, OTHER_SIGNATURE = 2, NOT_CHECKED = 3 };

bool hasTimeStamp(const ParsedSignature& state) {
    return state.isSigned() && !state.tokenBytes.empty();
}

TimeStampInfoOwner informationOf(const ParsedSignature& state) {
    return TimeStampInfoOwner(hasTimeStamp(state) && state.token ? PKCS7_to_TS_TST_INFO(state.token.get())
                                                                 : nullptr);
}

// The digest that the authority stamped; it belongs to the token.
std::span<const unsigned char> stampedDigest(TS_TST_INFO* information) {
    TS_MSG_IMPRINT* const imprint = information ? TS_TST_INFO_get_msg_imprint(information) : nullptr;
    return bytesOfAsn1(imprint ? TS_MSG_IMPRINT_get_msg(imprint) : nullptr);
}

TimeStampResult checkToken(PKCS7& token, std::span<const unsigned char> signatureValue) {
    const TimeStampInfoOwner information(PKCS7_to_TS_TST_INFO(&token));
    const auto stamped = stampedDigest(information.get());
    if (stamped.empty()) {
        return NOT_CHECKED;
    }
    const EVP_MD* const algorithm = quillmark::digestBySize(stamped.size());
    if (!std::ranges::equal(stamped,
                            quillmark::digestOf(algorithm ? algorithm : EVP_sha1(), signatureValue))) {
        return OTHER_SIGNATURE;
    }
    const quillmark::BioOwner digests = digestEmbedded(token);
    switch (digests ? checkSigners(token, *digests) : SignedDataState::NO_SIGNER) {
        case SignedDataState::VALID:
            return VALID;
        case SignedDataState::INVALID:
            return NOT_VALID;
        default:
            return NOT_CHECKED;
    }
}

TimeStampResult checkVendorToken(const TokenBytes& token, std::span<const unsigned char> signatureValue) {
    const TokenBytes value(signatureValue.begin(), signatureValue.end());
    if (bindPfuLibrary()) {
        return checkPfuToken(token, value) ? VALID : NOT_VALID;
    }
    if (bindAmanoLibrary()) {
        return checkAmanoToken(token, value) ? VALID : NOT_VALID;
    }
    return NOT_CHECKED;
}

}  // namespace

void ParsedSignature::readTokens() {
    for (const PKCS7_SIGNER_INFO* signer : signersOf(signature.get())) {
        const ASN1_TYPE* const value = PKCS7_get_attribute(signer, NID_id_smime_aa_timeStampToken);
        const auto bytes = value && value->type == V_ASN1_SEQUENCE ? bytesOfAsn1(value->value.sequence)
                                                                   : std::span<const unsigned char>();
        if (bytes.empty()) {
            continue;
        }
        tokenBytes.assign(bytes.begin(), bytes.end());
        const unsigned char* start = tokenBytes.data();
        token.reset(d2i_PKCS7(nullptr, &start, static_cast<long>(tokenBytes.size())));
        stampedSigner = signer;
    }
}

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
    const auto signatureValue = bytesOfAsn1(state.stampedSigner->enc_digest);
    return state.token ? checkToken(*state.token, signatureValue)
                       : checkVendorToken(state.tokenBytes, signatureValue);
}

bool PDFDigSignVerify::getTimeStampToken(std::ostream& out) const {
    const ParsedSignature& state = impl_->state;
    if (!hasTimeStamp(state)) {
        return false;
    }
    if (state.token) {
        return PDF_Base::PKCSIO::writeDer<PKCS7>(i2d_PKCS7, out, state.token.get()) == 1;
    }
    return out
        .write(reinterpret_cast<const char*>(state.tokenBytes.data()),
               static_cast<std::streamsize>(state.tokenBytes.size()))
        .good();
}

std::string PDFDigSignVerify::getTimeStampDate() const {
    const ParsedSignature& state = impl_->state;
    std::string date;
    if (!hasTimeStamp(state)) {
        return date;
    }
    if (state.token) {
        const TimeStampInfoOwner information = informationOf(state);
        return information ? dateText(TS_TST_INFO_get_time(information.get())) : date;
    }
    if (bindPfuLibrary()) {
        getPfuTokenTime(state.tokenBytes, date);
    } else if (bindAmanoLibrary()) {
        getAmanoTokenTime(state.tokenBytes, date);
    }
    return date;
}

std::string PDFDigSignVerify::getTimeStampType() const {
    const TimeStampInfoOwner information = informationOf(impl_->state);
    switch (stampedDigest(information.get()).size()) {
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
    if (state.token) {
        quillmark::BioOwner digests;
        return appendCertificates(
            *state.token,
            [&] {
                digests = digestEmbedded(*state.token);
                return digests.get();
            },
            certificates);
    }
    certificates.clear();
    const bool asksPfu = state.isPfuSignature || !bindAmanoLibrary();
    TokenBytes der;
    const auto fetch = [&](int index) {
        return (asksPfu ? getPfuTokenCert : getAmanoTokenCert)(state.tokenBytes, index, der) == 1;
    };
    for (int index = 0; fetch(index); ++index) {
        const unsigned char* start = der.data();
        if (quillmark::X509Owner certificate(d2i_X509(nullptr, &start, static_cast<long>(der.size())));
            certificate) {
            assign(certificates.emplace_back(), std::move(certificate));
        }
    }
    return !certificates.empty();
}

}  // namespace PDF_DigSign
