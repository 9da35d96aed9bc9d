#pragma once

// For the project's own sources; not installed.

#include "operations/toolkit.h"

namespace QMPlexaCP {

// Sets the certificates that go into a signature with CERTADD_CHAIN: the certificate of the signer and those
// of his authorities. These certificates are used only for the signer that the description has now. Without
// this call, signing looks for the certificates itself.
QMPLEXACP_EXPORT void setSignerChain(QmDigsignInfo& signature, const QmCertInfos& chain);

// The certificates of the time stamp in the last signature, its authority's first. Empty when the signature
// has no time stamp by RFC 3161.
QMPLEXACP_EXPORT QmCertInfos timeStampCertificates(const QmToolkit& toolkit);

}  // namespace QMPlexaCP
