#pragma once

// For the project's own sources; not installed.

#include <string>

#include "operations/certificates/certInfo.h"
#include "operations/signing/digsignInfo.h"

namespace QMPlexaCP {

// The names of the certificate's owner and of its issuer as signatures show them, in one line. A signature
// has the name of its signer also in its dictionary, where getSigName() finds it.
QMPLEXACP_EXPORT std::string ownerName(const QmCertInfo& certificate);
QMPLEXACP_EXPORT std::string issuerName(const QmCertInfo& certificate);

// Whether the signature's dictionary names a person other than the certificate's owner. The texts themselves
// are compared, because narrow texts have one substitute for several letters.
QMPLEXACP_EXPORT bool namesAnotherOwner(const QmDigsignInfo& signature, const QmCertInfo& certificate);

}  // namespace QMPlexaCP
