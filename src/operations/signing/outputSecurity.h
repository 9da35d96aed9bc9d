#pragma once

// For the library's own sources.

#include "operations/openDocument.h"
#include "pdfcommon/protection.h"

namespace QMPlexaCP {

class QmCertInfos;
class QmFileInfo;

// Whether the document already has the protection that the settings ask for: the same user password and
// permissions. Of the owner password, only its presence is compared.
bool hasProtection(const SharedDocument& document, const QmFileInfo& settings);

// Returns the protection for an output: the passwords and permissions in the settings when `recipients` is
// null, otherwise an encryption for these certificates. The PDF version in the settings decides which cipher
// is used. When the settings name no version, the version of `source` decides.
//
// Throws 177 for a recipient whose certificate is missing or not valid now. Throws 3001 when the user's
// password can't be used, 3002 when the owner's password can't be used, and 5002 when both are the same.
PdfCommon::Protection protectionFor(const QmFileInfo& settings, const PDF_Base::OpenedDocument& source,
                                    const QmCertInfos* recipients);

}  // namespace QMPlexaCP
