#pragma once

// For the project's own sources; programs that show certificates use it, too.

#include "operations/certificates/certInfo.h"
#include "signmodule/records/names.h"

namespace PdfDigSigSub {

// Both functions fill the record anew. A certificate without fingerprint or serial number is a failure.
WynErrCode readNames(const QMPlexaCP::QmCertInfo& certificate, WynCertNames& names);
WynErrCode readNames(const QMPlexaCP::QmCertInfo& certificate, WynCertAltNames& names);

// A short name for a person or an authority: the common name, else the unit, else the organisation.
SIGNMODULE_EXPORT std::string displayName(const QMPlexaCP::QmCertNames& names);

}  // namespace PdfDigSigSub
