#pragma once

// For the project's own sources: this library and the program WynSetting use this header.

#include "operations/certificates/certInfo.h"
#include "signmodule/records/names.h"

namespace PdfDigSigSub {

// Both functions fill the record anew. The first function returns WYN_ERROR_GET_INFO when the certificate has
// no fingerprint or no serial number.
WynErrCode readNames(const QMPlexaCP::QmCertInfo& certificate, WynCertNames& names);
WynErrCode readNames(const QMPlexaCP::QmCertInfo& certificate, WynCertAltNames& names);

// A short name for a person or an authority: the common name, else the unit, else the organisation.
SIGNMODULE_EXPORT std::string displayName(const QMPlexaCP::QmCertNames& names);

}  // namespace PdfDigSigSub
