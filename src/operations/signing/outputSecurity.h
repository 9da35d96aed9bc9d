#pragma once

// For the library's own sources.

#include "pdfcommon/pdfVersion.h"
#include "pdfcommon/protection.h"

namespace QMPlexaCP {

class QmCertInfos;
class QmFileInfo;

// Returns the protection that the settings ask for: with passwords if `recipients` is null, otherwise for
// these certificates. `source` is the version of the source document; it counts only when the settings name
// no version. Throws 177 for a recipient whose certificate is missing or not valid now. Refuses passwords as
// fileInfoToEncryptOption() does.
PdfCommon::Protection protectionFor(const QmFileInfo& settings, PdfCommon::PdfVersion source,
                                    const QmCertInfos* recipients);

}  // namespace QMPlexaCP
