#pragma once

// For the library's own sources.

#include "operations/certificates/certLists.h"
#include "signmodule/inspect/documentInput.h"

namespace PdfDigSigSub {

enum class ChainState {
    TRUSTED,
    UNTRUSTED,  // complete, but its root is not trusted
    EMPTY,
    OUT_OF_DATE,
    REVOKED_CRL,
    REVOKED_OCSP,
    REVOCATION_UNKNOWN,
    BROKEN,
};

struct ChainCodes {
    WynErrCode signing;
    WynCertResult verifying;
};
// The module's codes for a state. A root that isn't trusted is a fault only where the flags ask for trust.
ChainCodes codesOf(ChainState state, unsigned int flags);

struct ExaminedChain {
    ChainState state;
    // The chain, when it is TRUSTED or UNTRUSTED; the certificate is first.
    QMPlexaCP::QmCertInfos members = {};
};

enum class ChainOf { SIGNER, TIME_STAMPER };

// Judges the certificate and its issuers at `date`, or as of now when `date` is null. The certificate of a
// time stamper is always judged as of now; `date` is then the time of the stamp. `others` may hold issuers,
// and so may the PKCS#12 file that the certificate is from. When several members of the chain are faulty, the
// state tells the fault of the member nearest to the certificate. When a signer's certificate is for other
// purposes, the state is that of a broken chain.
ExaminedChain examineChain(const QMPlexaCP::QmCertInfo& certificate, const QMPlexaCP::QmCertInfos& others,
                           const CertificateChecks& checks, const char* date,
                           ChainOf owner = ChainOf::SIGNER);

// Whether the certificate is within its dates. Nothing else is checked.
bool isInDate(const QMPlexaCP::QmCertInfo& certificate, const char* date = nullptr);

}  // namespace PdfDigSigSub
