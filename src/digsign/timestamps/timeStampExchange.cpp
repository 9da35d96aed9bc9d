#include "digsign/timestamps/timeStampExchange.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <ctime>
#include <optional>
#include <span>
#include <string>

#include "digsign/certificates/certificateDates.h"
#include "digsign/http/httpTransports.h"
#include "digsign/trust/revocationSources.h"
#include "digsign/verification/PDFDigSignVerifyImpl.h"
#include "pdfbase/signature/signedData.h"
#include "platform/asn1Values.h"
#include "platform/cryptoObjects.h"
#include "platform/decodingCost.h"
#include "platform/digest.h"

namespace PDF_DigSign {

using PDF_Base::SignedData;

namespace {

using Bytes = std::vector<unsigned char>;
using Span = std::span<const unsigned char>;

constexpr unsigned char sequence = 0x30, integer = 0x02;

// A DER value with less than 128 bytes, which consists of these parts.
Bytes shortValue(unsigned char tag, std::initializer_list<Span> parts) {
    Bytes value = {tag, 0};
    for (const Span part : parts) {
        value.insert(value.end(), part.begin(), part.end());
    }
    value[1] = static_cast<unsigned char>(value.size() - 2);
    return value;
}

// A TimeStampReq of version 1, which also asks for the authority's certificate.
Bytes timeStampRequest(const EVP_MD& algorithm, Span digest, Span nonce) {
    constexpr unsigned char version[] = {integer, 1, 1}, asksForCertificate[] = {1, 1, 0xFF};
    const ASN1_OBJECT* const name = OBJ_nid2obj(EVP_MD_get_type(&algorithm));
    const Bytes identifier = shortValue(0x06, {Span(OBJ_get0_data(name), OBJ_length(name))});
    const Bytes imprint =
        shortValue(sequence, {shortValue(sequence, {identifier}), shortValue(0x04, {digest})});
    return shortValue(sequence, {version, imprint, shortValue(integer, {nonce}), asksForCertificate});
}

enum class LengthState { good, malformed, endsEarly };

// Reads the length of a DER value. The bytes that tell the length stand at the start of `rest`, and are
// removed from it.
LengthState takeLength(Span& rest, std::size_t& length) {
    if (rest.empty()) {
        return LengthState::endsEarly;
    }
    length = rest[0];
    rest = rest.subspan(1);
    if (length < 0x80) {
        return LengthState::good;
    }
    const std::size_t count = length & 0x1F;
    if (count < 1 || count > 4) {
        return LengthState::malformed;
    }
    if (count > rest.size()) {
        return LengthState::endsEarly;
    }
    length = 0;
    for (const unsigned char byte : rest.first(count)) {
        length = length << 8 | byte;
    }
    rest = rest.subspan(count);
    return LengthState::good;
}

bool isGranted(Span statusInformation) {
    if (statusInformation.size() < 3 || statusInformation[0] != integer) {
        return false;
    }
    const std::size_t length = statusInformation[1];
    if (length < 1 || length > 4 || length > statusInformation.size() - 2) {
        return false;
    }
    std::uint32_t status = 0;
    for (const unsigned char byte : statusInformation.subspan(2, length)) {
        status = status << 8 | byte;
    }
    return status <= 1;  // "granted", "granted with modifications"
}

std::unique_ptr<SignedData> read(const Bytes& token) {
    const std::string_view der(reinterpret_cast<const char*>(token.data()), token.size());
    return quillmark::decodingCost(der) <= quillmark::mostCostOfAnswer ? SignedData::read(der) : nullptr;
}

// Why a reply has no token, as an English sentence.
std::string refusalIn(const Bytes& reply) {
    const unsigned char* position = reply.data();
    const quillmark::TimeStampResponseOwner parsed(
        quillmark::mayDecode({reinterpret_cast<const char*>(reply.data()), reply.size()})
            ? d2i_TS_RESP(nullptr, &position, static_cast<long>(reply.size()))
            : nullptr);
    if (!parsed) {
        return "The server's answer is no time stamp.";
    }
    const long status = ASN1_INTEGER_get(TS_STATUS_INFO_get0_status(TS_RESP_get_status_info(parsed.get())));
    return status == TS_STATUS_GRANTED || status == TS_STATUS_GRANTED_WITH_MODS
               ? "The server's time stamp has more than 20 kB, or isn't in DER."
               : "The server refused the time stamp (status " + std::to_string(status) + ").";
}

}  // namespace

std::array<unsigned char, 8> sentNonce(const Bytes& nonce) {
    std::array<unsigned char, 8> sent{};
    std::copy_n(nonce.begin(), std::min(nonce.size(), sent.size()), sent.begin());
    if ((sent[0] == 0 && sent[1] < 0x80) || (sent[0] == 0xFF && sent[1] >= 0x80)) {
        sent[0] = 1;
    }
    return sent;
}

Bytes requestTimeStampToken(Bytes digest, Bytes nonce, const char* address, const char* credentials,
                            std::string& failure) {
    const EVP_MD* const algorithm = quillmark::digestBySize(digest.size());
    if (!address || !algorithm) {
        return {};
    }
    const Bytes request = timeStampRequest(*algorithm, digest, sentNonce(nonce));
    std::string headers = "Content-Type: application/timestamp-query";
    if (credentials) {
        headers += std::string("\r\nAuthorization: Basic ") + credentials;
    }
    Bytes reply, token(largestTimeStampToken);
    le::postByAnyTransport(address, headers, request, reply, &failure);
    if (reply.empty()) {
        return {};
    }
    const int length = parseTimeStampReply(reply.data(), reply.size(), token.data(), token.size());
    token.resize(length > 0 ? static_cast<std::size_t>(length) : 0);
    if (token.empty()) {
        failure = refusalIn(reply);
    }
    return token;
}

int parseTimeStampReply(const unsigned char* reply, std::size_t length, unsigned char* output,
                        std::size_t capacity) {
    Span rest(reply, length);
    if (rest.size() < 2 || rest[0] != sequence) {
        return -1;
    }
    const bool hasShortLength = rest[1] < 0x80;
    std::size_t size = 0;
    rest = rest.subspan(1);
    if (const LengthState state = takeLength(rest, size); state != LengthState::good) {
        return state == LengthState::malformed ? -1 : -9;
    }
    if (!hasShortLength && (size == 0 || size > rest.size())) {
        return -1;
    }

    if (rest.empty()) {
        return -9;
    }
    if (rest[0] != sequence) {
        return -1;
    }
    rest = rest.subspan(1);
    if (const LengthState state = takeLength(rest, size); state != LengthState::good) {
        return state == LengthState::malformed ? -2 : -9;
    }
    if (size > rest.size()) {
        return -9;
    }
    if (!isGranted(rest.first(size))) {
        return -2;
    }

    const Span token = rest.subspan(size);
    if (token.empty() || token[0] != sequence) {
        return -9;
    }
    rest = token.subspan(1);
    if (takeLength(rest, size) != LengthState::good || size > rest.size()) {
        return -9;
    }
    const std::size_t tokenSize = token.size() - rest.size() + size;
    if (tokenSize > capacity) {
        return -3;
    }
    std::copy_n(token.begin(), tokenSize, output);
    return static_cast<int>(tokenSize);
}

bool isTokenFor(const Bytes& token, const Bytes& digest, const Bytes& nonce) {
    // A token without the authority's certificate is refused, because nobody could ever judge it. A token
    // with a kind of key that is unknown here passes, because other programs may know this kind.
    const auto signedData = read(token);
    CMS_SignerInfo* const signer = signedData ? signedData->signerInfo() : nullptr;
    if (!signer ||
        std::ranges::none_of(signedData->certificates(),
                             [signer](const quillmark::X509Owner& certificate) {
                                 return CMS_SignerInfo_cert_cmp(signer, certificate.get()) == 0;
                             }) ||
        signedData->judgeStamp() == PDF_Base::SignatureVerdict::INVALID) {
        return false;
    }
    const quillmark::TimeStampInfoOwner information = signedData->timeStampInformation();
    TS_MSG_IMPRINT* imprint = information ? TS_TST_INFO_get_msg_imprint(information.get()) : nullptr;
    const EVP_MD* algorithm = quillmark::digestBySize(digest.size());
    if (!imprint || !algorithm ||
        OBJ_obj2nid(TS_MSG_IMPRINT_get_algo(imprint)->algorithm) != EVP_MD_get_type(algorithm)) {
        return false;
    }
    const X509* const authority = signedData->signer();
    const auto time = quillmark::secondsOfAsn1(TS_TST_INFO_get_time(information.get()));
    if (!time || (authority && !isValidAt(*authority, *time))) {
        return false;
    }
    const auto stamped = quillmark::bytesOfAsn1(TS_MSG_IMPRINT_get_msg(imprint));
    if (!std::equal(stamped.begin(), stamped.end(), digest.begin(), digest.end())) {
        return false;
    }
    const ASN1_INTEGER* returned = TS_TST_INFO_get_nonce(information.get());
    if (!returned) {
        return true;
    }
    // The sent bytes are read as an INTEGER, as the server reads them. When the first byte is 0x80 or more,
    // this number is negative.
    const auto sent = sentNonce(nonce);
    Bytes encoded = {integer, 8};
    encoded.insert(encoded.end(), sent.begin(), sent.end());
    const unsigned char* start = encoded.data();
    const quillmark::IntegerOwner expected(
        d2i_ASN1_INTEGER(nullptr, &start, static_cast<long>(encoded.size())));
    return expected && ASN1_INTEGER_cmp(returned, expected.get()) == 0;
}

bool canBeJudged(const Bytes& token) {
    const auto signedData = read(token);
    return signedData && signedData->judgeStamp() != PDF_Base::SignatureVerdict::NOT_JUDGED;
}

bool isTokenOfNow(const Bytes& token) {
    const auto signedData = read(token);
    const auto information = signedData ? signedData->timeStampInformation() : nullptr;
    const auto time =
        quillmark::secondsOfAsn1(information ? TS_TST_INFO_get_time(information.get()) : nullptr);
    return time && std::abs(*time - std::time(nullptr)) <= clockTolerance;
}

std::vector<PDFCert> certificatesIn(const Bytes& token) {
    const auto signedData = read(token);
    std::vector<PDFCert> certificates;
    const bool areKnown =
        signedData && appendCertificates(
                          *signedData, [&] { static_cast<void>(signedData->judgeStamp()); }, certificates);
    return areKnown ? certificates : std::vector<PDFCert>();
}

bool isTokenTrusted(const Bytes& token) {
    constexpr int trusted = 2;
    std::vector<PDFCert> certificates = certificatesIn(token), chain;
    return !certificates.empty() && certificates.front().getChain(chain, certificates, false, nullptr,
                                                                  nullptr, nullptr, 0, 0) == trusted;
}

}  // namespace PDF_DigSign
