#include "signmodule/inspect/certificateChain.h"

#include <algorithm>
#include <ctime>
#include <iterator>
#include <utility>

#include "digsign/certificates/certificateDates.h"
#include "digsign/trust/certificateEffort.h"
#include "signmodule/records/parameters.h"

namespace PdfDigSigSub {

using QMPlexaCP::QmCertInfo;
using QMPlexaCP::QmCertInfos;

namespace {

ChainState stateOf(QMPlexaCP::DIGSIGN_CERTVALID_TYPE source) {
    switch (source) {
        case QMPlexaCP::CERTVALID_CRL:
            return ChainState::REVOKED_CRL;
        case QMPlexaCP::CERTVALID_OCSP:
            return ChainState::REVOKED_OCSP;
        default:
            return ChainState::REVOCATION_UNKNOWN;
    }
}

int fetchFlagsOf(const CertificateChecks& checks) {
    return (checks.flags & WYN_VERIFY_NO_LDAP ? 1 : 0) | (checks.flags & WYN_VERIFY_CACHE ? 0 : 4);
}

}  // namespace

ChainCodes codesOf(ChainState state, unsigned int flags) {
    constexpr std::pair<ChainState, ChainCodes> rows[] = {
        {ChainState::UNTRUSTED, {WYN_ERROR_UNTRUSTED_ROOT, WYN_CERT_UNTRUSTED}},
        {ChainState::EMPTY, {WYN_ERROR_NO_CHAIN, WYN_CERT_NO_CHAIN}},
        {ChainState::OUT_OF_DATE, {WYN_ERROR_CHAIN_DATE, WYN_CERT_DATE}},
        {ChainState::REVOKED_CRL, {WYN_ERROR_REVOKED_CRL, WYN_CERT_REVOKED_CRL}},
        {ChainState::REVOKED_OCSP, {WYN_ERROR_REVOKED_OCSP, WYN_CERT_REVOKED_OCSP}},
        {ChainState::REVOCATION_UNKNOWN, {WYN_ERROR_REVOCATION_UNKNOWN, WYN_CERT_REVOCATION_UNKNOWN}},
        {ChainState::REVOCATION_UNASKED, {WYN_ERROR_REVOCATION_UNKNOWN, WYN_CERT_REVOCATION_UNKNOWN}},
    };
    if (state == ChainState::TRUSTED || (state == ChainState::UNTRUSTED && !(flags & WYN_VERIFY_TRUST))) {
        return {WYN_SUCCESS, WYN_CERT_VALID};
    }
    const auto* const found = std::ranges::find(rows, state, &std::pair<ChainState, ChainCodes>::first);
    return found == std::end(rows) ? ChainCodes{WYN_ERROR_INVALID_CHAIN, WYN_CERT_NO_CHAIN} : found->second;
}

bool isInDate(const QmCertInfo& certificate, const char* date) {
    return certificate.isValid(false, date, nullptr, nullptr, nullptr, nullptr, 0, 0);
}

ExaminedChain examineChain(const QmCertInfo& certificate, const QmCertInfos& others,
                           const CertificateChecks& checks, const char* date, ChainOf owner) {
    const char* const stamped =
        owner == ChainOf::TIME_STAMPER && isInDate(certificate, date) ? date : nullptr;
    if (owner == ChainOf::TIME_STAMPER) {
        date = nullptr;
    }
    const PDF_DigSign::CertificateEffort effort;
    QmCertInfos chain;
    const QMPlexaCP::CERT_CHAIN_TYPE verdict =
        certificate.checkChain(chain, others, false, date, nullptr, nullptr, 0, 0);
    if (chain.empty()) {
        return {ChainState::EMPTY};
    }
    for (int index = 0; verdict == QMPlexaCP::CHAIN_BROKEN && index < chain.size(); ++index) {
        if (!isInDate(chain[index], date)) {
            return {ChainState::OUT_OF_DATE};
        }
    }
    if (verdict == QMPlexaCP::CHAIN_BROKEN || (owner == ChainOf::SIGNER && !certificate.maySign())) {
        return {ChainState::BROKEN};
    }
    // When the root isn't trusted, no server is asked: a stranger's certificate must not make us call any
    // address. A caller who accepts such a root may still want to know about revocation. The answer is then
    // REVOCATION_UNASKED if the certificates name servers that could be asked.
    if (verdict != QMPlexaCP::CHAIN_TRUSTED) {
        const bool needsRevocation = (checks.flags & WYN_VERIFY_CRL) && !(checks.flags & WYN_VERIFY_TRUST);
        QmCertInfos same;
        return {needsRevocation && certificate.checkChain(same, others, true, date, nullptr, nullptr, 0, 0) ==
                                       QMPlexaCP::CHAIN_BROKEN
                    ? ChainState::REVOCATION_UNASKED
                    : ChainState::UNTRUSTED,
                chain};
    }
    // No server is asked about the root, because the root is trusted already.
    const int fetchFlags = fetchFlagsOf(checks);
    for (int index = 0; (checks.flags & WYN_VERIFY_CRL) && index + 1 < chain.size(); ++index) {
        const bool isStamper = stamped && index == 0;
        if (!chain[index].isValid(true, isStamper ? stamped : date, checks.crlCacheFolder,
                                  checks.directoryServers, &chain[index + 1], &chain,
                                  fetchFlags | (isStamper ? 2 : 0), 0)) {
            // An authority that was revoked may have a newer certificate.
            QmCertInfos other;
            const bool hasOther =
                index > 0 &&
                certificate.checkChain(other, others, true, date, checks.crlCacheFolder,
                                       checks.directoryServers, fetchFlags, 0) == QMPlexaCP::CHAIN_TRUSTED;
            return hasOther ? ExaminedChain{ChainState::TRUSTED, other}
                            : ExaminedChain{stateOf(chain[index].getValid())};
        }
    }
    return {ChainState::TRUSTED, chain};
}

ChainState examineExpired(const QmCertInfo& certificate, const QmCertInfos& others,
                          const CertificateChecks& checks) {
    // The last second in which the certificate was valid.
    const std::time_t last = PDF_DigSign::instantOfDate(certificate.getNotAfter().c_str()) - 1;
    std::tm parts{};
    gmtime_r(&last, &parts);
    char end[32];
    std::strftime(end, sizeof end, "%Y%m%d%H%M%SZ", &parts);
    if (!(checks.flags & WYN_VERIFY_CRL) || last >= std::time(nullptr)) {
        return ChainState::OUT_OF_DATE;
    }
    const PDF_DigSign::CertificateEffort effort;
    const auto leadsToTrustedRoot = [&](const QmCertInfo& member, QmCertInfos& chain, const char* date) {
        return member.checkChain(chain, others, false, date, nullptr, nullptr, 0, 0) ==
               QMPlexaCP::CHAIN_TRUSTED;
    };
    // The authorities' certificates may have run out as well, or may have been renewed since.
    QmCertInfos chain, above;
    if (!leadsToTrustedRoot(certificate, chain, end)) {
        chain = QmCertInfos();
        leadsToTrustedRoot(certificate, chain, nullptr);
        if (chain.size() < 2 || !leadsToTrustedRoot(chain[1], above, nullptr)) {
            return ChainState::OUT_OF_DATE;
        }
    }
    if (chain.size() < 2 || chain[0].isValid(true, end, checks.crlCacheFolder, checks.directoryServers,
                                             &chain[1], &chain, fetchFlagsOf(checks), 0)) {
        return ChainState::OUT_OF_DATE;
    }
    const ChainState state = stateOf(chain[0].getValid());
    return state == ChainState::REVOCATION_UNKNOWN ? ChainState::OUT_OF_DATE : state;
}

}  // namespace PdfDigSigSub
