#include "signmodule/inspect/certificateChain.h"

#include <algorithm>

#include "signmodule/records/parameters.h"

namespace PdfDigSigSub {

using QMPlexaCP::QmCertInfo;
using QMPlexaCP::QmCertInfos;

bool isInDate(const QmCertInfo& certificate, const char* date) {
    return certificate.isValid(false, date, nullptr, nullptr, nullptr, nullptr, 0, 0);
}

ChainState examineChain(const QmCertInfo& certificate, const QmCertInfos& others,
                        const CertificateChecks& checks, const char* date) {
    const bool asksRevocation = checks.flags & WYN_VERIFY_CRL;
    const int fetchFlags = checks.flags & WYN_VERIFY_NO_LDAP ? 1 : 0;
    QmCertInfos chain;
    const QMPlexaCP::CERT_CHAIN_TYPE verdict = certificate.checkChain(
        chain, others, asksRevocation, date, checks.crlCacheFolder, checks.directoryServers, fetchFlags, 0);
    if (chain.empty()) {
        return ChainState::EMPTY;
    }
    if (verdict != QMPlexaCP::CHAIN_BROKEN) {
        return verdict == QMPlexaCP::CHAIN_TRUSTED ? ChainState::TRUSTED : ChainState::UNTRUSTED;
    }
    for (int index = 0; index < chain.size(); ++index) {
        const QmCertInfo& member = chain[index];
        const QmCertInfo& issuer = chain[std::min(index + 1, chain.size() - 1)];
        if (!isInDate(member, date) || !isInDate(member)) {
            return ChainState::OUT_OF_DATE;
        }
        if (!member.isValid(asksRevocation, date, checks.crlCacheFolder, checks.directoryServers, &issuer,
                            &chain, fetchFlags, 0)) {
            switch (member.getValid()) {
                case QMPlexaCP::CERTVALID_CRL:
                    return ChainState::REVOKED_CRL;
                case QMPlexaCP::CERTVALID_OCSP:
                    return ChainState::REVOKED_OCSP;
                default:
                    return ChainState::REVOCATION_UNKNOWN;
            }
        }
    }
    return ChainState::BROKEN;
}

}  // namespace PdfDigSigSub
