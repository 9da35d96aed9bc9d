#pragma once

// For the project's own sources; not installed.

#include "operations/toolkit.h"

namespace QMPlexaCP {

// What a signature with CERTADD_CHAIN passes on: the signer's certificate and those of his authorities. Only
// for the signer that the description has now; without this, signing finds them itself.
QMPLEXACP_EXPORT void setSignerChain(QmDigsignInfo& signature, const QmCertInfos& chain);

// The certificates of the time stamp in the last signature, its authority's first. Empty when there is none
// by RFC 3161.
QMPLEXACP_EXPORT QmCertInfos timeStampCertificates(const QmToolkit& toolkit);

}  // namespace QMPlexaCP
