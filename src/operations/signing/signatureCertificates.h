#pragma once

// For the project's own sources; not installed.

#include "operations/toolkit.h"

namespace QMPlexaCP {

// Sets the certificates that go into a signature with CERTADD_CHAIN: first the certificate of the signer,
// then those of his authorities. Call this function after setCertInfo(), which removes these certificates.
// Without this call, signing looks for the certificates itself.
QMPLEXACP_EXPORT void setSignerChain(QmDigsignInfo& signature, const QmCertInfos& chain);

// Returns the certificates of the time stamp in the last signature, the certificate of the time-stamping
// authority first. Returns an empty list when the signature has no time stamp by RFC 3161.
QMPLEXACP_EXPORT QmCertInfos timeStampCertificates(const QmToolkit& toolkit);

}  // namespace QMPlexaCP
