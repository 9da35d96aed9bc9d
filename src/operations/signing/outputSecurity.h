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

// Returns the protection that the settings ask for: with passwords if `recipients` is null, otherwise for
// these certificates. The PDF version decides which cipher is used. It is the version in the settings, or
// that of `source` when the settings name none. Throws 177 for a recipient whose certificate is missing or
// not valid now. Refuses passwords as fileInfoToEncryptOption() does.
PdfCommon::Protection protectionFor(const QmFileInfo& settings, const PDF_Base::OpenedDocument& source,
                                    const QmCertInfos* recipients);

}  // namespace QMPlexaCP
