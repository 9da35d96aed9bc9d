#pragma once

// For the project's own sources; programs that show certificates use it, too.

#include "operations/certificates/certInfo.h"
#include "signmodule/records/names.h"

namespace PdfDigSigSub {

// Everything that the record held before is gone. A certificate without fingerprint or serial number is a
// failure.
WynErrCode readNames(const QMPlexaCP::QmCertInfo& certificate, WynCertNames& names);
WynErrCode readNames(const QMPlexaCP::QmCertInfo& certificate, WynCertAltNames& names);

// How a person or an authority is called in a few words: the common name, else the unit, else the
// organisation.
SIGNMODULE_EXPORT std::string displayName(const QMPlexaCP::QmCertNames& names);

}  // namespace PdfDigSigSub
