#pragma once

// For the library's own sources.

#include "operations/certificates/certInfo.h"
#include "signmodule/records/names.h"

namespace PdfDigSigSub {

// Both functions fill the record anew. The first function returns WYN_ERROR_GET_INFO when the certificate has
// no fingerprint or no serial number.
WynErrCode readNames(const QMPlexaCP::QmCertInfo& certificate, WynCertNames& names);
WynErrCode readNames(const QMPlexaCP::QmCertInfo& certificate, WynCertAltNames& names);

}  // namespace PdfDigSigSub
