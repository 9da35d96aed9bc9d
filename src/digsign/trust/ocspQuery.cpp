#include "digsign/trust/ocspQuery.h"

#include <openssl/ocsp.h>

#include <algorithm>
#include <ctime>

#include "digsign/certificates/certificateDates.h"
#include "digsign/http/httpTransports.h"
#include "digsign/trust/certificateRules.h"
#include "digsign/trust/sharedEffort.h"
#include "platform/asn1Values.h"
#include "platform/cryptoObjects.h"
#include "platform/decodingCost.h"

// An answer counts when it is signed by the issuer itself, or by a responder to whom the issuer has given a
// certificate for this purpose.

namespace PDF_DigSign {

namespace {

using quillmark::CryptoOwner;
using RequestOwner = CryptoOwner<OCSP_REQUEST, OCSP_REQUEST_free>;
using ResponseOwner = CryptoOwner<OCSP_RESPONSE, OCSP_RESPONSE_free>;
using BasicOwner = CryptoOwner<OCSP_BASICRESP, OCSP_BASICRESP_free>;
using IdOwner = CryptoOwner<OCSP_CERTID, OCSP_CERTID_free>;

constexpr long toleranceWithoutNonce = 5 * 60;
constexpr long day = 24 * 60 * 60;

le::Bytes encode(const OCSP_REQUEST& request) {
    unsigned char* encoded = nullptr;
    const int length = i2d_OCSP_REQUEST(&request, &encoded);
    const le::Bytes result(encoded, encoded + std::max(length, 0));
    OPENSSL_free(encoded);
    return result;
}

std::string exchange(const std::string& address, const le::Bytes& body) {
    return SharedEffort::current().ask(
        address, serverLimits().query, [&](const quillmark::HttpLimits& limits, le::Bytes& answer) {
            return le::postByAnyTransport(quillmark::escapedAddress(address).c_str(),
                                          "Content-Type:application/ocsp-request", body, answer, nullptr,
                                          limits);
        });
}

ResponseOwner responseIn(const std::string& reply) {
    const auto* start = reinterpret_cast<const unsigned char*>(reply.data());
    return ResponseOwner(quillmark::decodingCost(reply) <= quillmark::mostCostOfAnswer
                             ? d2i_OCSP_RESPONSE(nullptr, &start, static_cast<long>(reply.size()))
                             : nullptr);
}

// Whether the response is one that servers give when they accept no nonce.
bool isRefusal(const ResponseOwner& response) {
    const int status = response ? OCSP_response_status(response.get()) : -1;
    return status == OCSP_RESPONSE_STATUS_UNAUTHORIZED || status == OCSP_RESPONSE_STATUS_MALFORMEDREQUEST;
}

bool isFromResponder(OCSP_BASICRESP* answer, const X509& certificate, X509* issuer,
                     quillmark::X509Owner& responder) {
    const quillmark::X509StoreOwner trusted(X509_STORE_new());
    // The issuer need not be a root. When the document was signed long ago, the issuer's certificate may have
    // expired, but the issuer still answers for its certificates. Critical extensions are ignored here,
    // because the search for the chain checks those of the issuer, and isStrong() below checks those of the
    // responder.
    constexpr unsigned long flags =
        X509_V_FLAG_PARTIAL_CHAIN | X509_V_FLAG_NO_CHECK_TIME | X509_V_FLAG_IGNORE_CRITICAL;
    if (!trusted || !X509_STORE_add_cert(trusted.get(), issuer) ||
        !X509_STORE_set_flags(trusted.get(), flags)) {
        return false;
    }
    X509_up_ref(issuer);
    const quillmark::X509StackOwner known(sk_X509_new_null());
    if (!known || !sk_X509_push(known.get(), issuer)) {
        X509_free(issuer);
        return false;
    }
    X509* signer = nullptr;
    if (isForgeable(*OCSP_resp_get0_tbs_sigalg(answer)) ||
        OCSP_basic_verify(answer, known.get(), trusted.get(), 0) != 1 ||
        OCSP_resp_get0_signer(answer, &signer, known.get()) != 1) {
        return false;
    }
    if (X509_cmp(signer, issuer) == 0) {
        return true;
    }
    responder = quillmark::shared(signer);
    // The responder must not have the key of the certificate in question, because a thief of this key could
    // then answer "good". The keys are compared, since a key may have many certificates.
    return EVP_PKEY_eq(X509_get0_pubkey(signer), X509_get0_pubkey(&certificate)) != 1 &&
           isValidAt(*signer, std::time(nullptr)) && isStrong(*signer) && isSignedBy(*signer, *issuer);
}

bool hasRunOut(const ASN1_GENERALIZEDTIME* nextUpdate) {
    const auto end = quillmark::secondsOfAsn1(nextUpdate);
    return nextUpdate && (!end || *end < std::time(nullptr) - toleranceWithoutNonce);
}

// Whether the answer can be to this request. An answer that claims to be from the future isn't believed.
bool isPossible(OCSP_REQUEST* request, OCSP_BASICRESP* answer, const ASN1_GENERALIZEDTIME* thisUpdate) {
    constexpr int otherNonce = 0;
    const auto made = quillmark::secondsOfAsn1(thisUpdate);
    return OCSP_check_nonce(request, answer) != otherNonce && made &&
           *made <= std::time(nullptr) + clockTolerance;
}

// Whether a possible answer is new enough for this date. An answer that has run out can't tell what happened
// after it was made, so it counts only for earlier dates. Most public servers make their answers in advance.
// Such an answer has no nonce, and large authorities use it for a week.
bool isNew(OCSP_REQUEST* request, OCSP_BASICRESP* answer, ASN1_GENERALIZEDTIME* thisUpdate,
           ASN1_GENERALIZEDTIME* nextUpdate, std::optional<std::int64_t> date) {
    constexpr int sameNonce = 1;
    return (OCSP_check_nonce(request, answer) == sameNonce &&
            (!hasRunOut(nextUpdate) || (date && quillmark::secondsOfAsn1(thisUpdate) >= date))) ||
           OCSP_check_validity(thisUpdate, nextUpdate, toleranceWithoutNonce, nextUpdate ? 10 * day : day) ==
               1;
}

std::optional<std::int64_t> dateIn(OCSP_SINGLERESP* answer, int extension) {
    const CryptoOwner<ASN1_GENERALIZEDTIME, ASN1_GENERALIZEDTIME_free> date(
        static_cast<ASN1_GENERALIZEDTIME*>(
            OCSP_SINGLERESP_get1_ext_d2i(answer, extension, nullptr, nullptr)));
    return quillmark::secondsOfAsn1(date.get());
}

// Whether the server still knows the certificate, which may have expired. Some servers name a date, and have
// forgotten all certificates that expired before this date. All other servers are trusted to know the
// certificate, unless they answer "unknown".
bool remembers(OCSP_SINGLERESP* answer, ASN1_GENERALIZEDTIME* thisUpdate, const X509& certificate) {
    const auto end = quillmark::secondsOfAsn1(X509_get0_notAfter(&certificate));
    const auto made = quillmark::secondsOfAsn1(thisUpdate);
    const auto cutoff = dateIn(answer, NID_id_pkix_OCSP_archiveCutoff);
    return end && made && (*made <= *end || !cutoff || *cutoff <= *end);
}

}  // namespace

OcspReply askOcsp(const std::string& address, const X509& certificate, const X509& issuer, bool withNonce,
                  const RevocationTime& time) {
    const auto& date = time.date;
    RequestOwner request(OCSP_REQUEST_new());
    const IdOwner id(OCSP_cert_to_id(nullptr, &certificate, &issuer));
    IdOwner requested(id ? OCSP_CERTID_dup(id.get()) : nullptr);
    if (!request || !requested || !OCSP_request_add0_id(request.get(), requested.get())) {
        return {};
    }
    (void)requested.release();
    const le::Bytes question = encode(*request);
    if (withNonce && !OCSP_request_add1_nonce(request.get(), nullptr, -1)) {
        return {};
    }

    // The server is asked only once about this certificate. All signatures that need the answer share it.
    auto& [asked, reply] =
        SharedEffort::current().answers[address + std::string(question.begin(), question.end())];
    if (!asked) {
        asked = std::move(request);
        reply = exchange(address, encode(*asked));
        if (withNonce && isRefusal(responseIn(reply))) {
            reply = exchange(address, question);
        }
    }
    const ResponseOwner response = responseIn(reply);
    const BasicOwner answer(response &&
                                    OCSP_response_status(response.get()) == OCSP_RESPONSE_STATUS_SUCCESSFUL
                                ? OCSP_response_get1_basic(response.get())
                                : nullptr);
    OcspReply result;
    if (!answer ||
        !isFromResponder(answer.get(), certificate, const_cast<X509*>(&issuer), result.responder)) {
        return {};
    }
    OCSP_SINGLERESP* const single = OCSP_resp_get0(answer.get(), OCSP_resp_find(answer.get(), id.get(), -1));
    ASN1_GENERALIZEDTIME *revoked = nullptr, *thisUpdate = nullptr, *nextUpdate = nullptr;
    int reason = -1;
    const int status =
        single ? OCSP_single_get0_status(single, &reason, &revoked, &thisUpdate, &nextUpdate) : -1;
    if (status < 0 || !isPossible(asked.get(), answer.get(), thisUpdate)) {
        return {};
    }
    const bool isRevoked =
        status == V_OCSP_CERTSTATUS_REVOKED && Revocation{.since = quillmark::secondsOfAsn1(revoked),
                                                          .invalid = dateIn(single, NID_invalidity_date),
                                                          .reason = reason}
                                                   .countsAt(time);
    // An old answer still counts when it revokes the certificate for this date. But a certificate that was
    // only on hold may be good again, and a later revocation may have got an earlier date since.
    const bool isForGood = isRevoked && reason != OCSP_REVOKED_STATUS_CERTIFICATEHOLD;
    const bool isCurrent = isNew(asked.get(), answer.get(), thisUpdate, nextUpdate, date);
    if (!isCurrent && !isForGood) {
        return {};
    }
    result.made = quillmark::secondsOfAsn1(thisUpdate);
    result.isOld = !isCurrent || hasRunOut(nextUpdate);
    if (status == V_OCSP_CERTSTATUS_REVOKED) {
        result.answer = isRevoked ? OcspAnswer::revokedOrUnknown : OcspAnswer::good;
        return result;
    }
    const bool isForgotten =
        status == V_OCSP_CERTSTATUS_UNKNOWN && X509_cmp_current_time(X509_get0_notAfter(&certificate)) < 0;
    if (date && (isForgotten || !remembers(single, thisUpdate, certificate))) {
        return {};
    }
    result.answer = status == V_OCSP_CERTSTATUS_GOOD ? OcspAnswer::good : OcspAnswer::revokedOrUnknown;
    return result;
}

}  // namespace PDF_DigSign
