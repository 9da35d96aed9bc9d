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
    REVOCATION_UNKNOWN,  // its root is trusted, but no server gave a useful answer
    REVOCATION_UNASKED,  // its root isn't trusted, so no server was asked
    BROKEN,
};

struct ChainCodes {
    WynErrCode signing;
    WynCertResult verifying;
};
// The module's codes for a state. A root that isn't trusted is a fault only when `flags` has
// WYN_VERIFY_TRUST.
ChainCodes codesOf(ChainState state, unsigned int flags);

struct ExaminedChain {
    ChainState state;
    // The examined certificate, followed by its issuers. The list may be empty when the state is neither
    // TRUSTED nor UNTRUSTED.
    QMPlexaCP::QmCertInfos members = {};
};

enum class ChainOf { SIGNER, TIME_STAMPER };

// Judges the certificate and its issuers at `date`, or as of now when `date` is null. The certificate of a
// time stamper is always judged as of now, and `date` is the time of its stamp. When that time lies in the
// certificate's period of validity, a later revocation for a harmless reason doesn't count. `others` may hold
// issuers. When the chain has several faults, the state tells one of them. The state is also BROKEN when a
// signer's certificate isn't meant for signing documents.
ExaminedChain examineChain(const QMPlexaCP::QmCertInfo& certificate, const QMPlexaCP::QmCertInfos& others,
                           const CertificateChecks& checks, const char* date,
                           ChainOf owner = ChainOf::SIGNER);

// Tells more about a certificate whose chain is OUT_OF_DATE. When it has run out below a trusted root, and
// somebody states that it was revoked before, the result is REVOKED_CRL or REVOKED_OCSP. Otherwise the result
// is OUT_OF_DATE: authorities may forget certificates that have run out.
ChainState examineExpired(const QMPlexaCP::QmCertInfo& certificate, const QMPlexaCP::QmCertInfos& others,
                          const CertificateChecks& checks);

// Whether the certificate's period of validity includes `date`, or the present time when `date` is null.
// Nothing else is checked.
bool isInDate(const QMPlexaCP::QmCertInfo& certificate, const char* date = nullptr);

}  // namespace PdfDigSigSub
