#pragma once

// For the project's own sources; not installed.

#include "operations/signing/digsignInfo.h"

namespace QMPlexaCP {

// What a signature with CERTADD_CHAIN passes on: the signer's certificate and those of his authorities. Only
// for the signer that the description has now; without this, signing finds them itself.
QMPLEXACP_EXPORT void setSignerChain(QmDigsignInfo& signature, const QmCertInfos& chain);

}  // namespace QMPlexaCP
