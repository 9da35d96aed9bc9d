#pragma once

// Only for this library's sources.

#include <vector>

#include "forms/encryptionDescription.h"

namespace QMPlexaCP {

class QmCertInfos;
class QmFileInfo;

// The security that the settings ask for. `sourceVersion` (100 for PDF 1.0 to 107) counts when they name no
// version. Keep the recipients as long as the description.
PDF_Base::B_EncryptionTD passwordSecurity(const QmFileInfo& settings, int sourceVersion);
// Throws 177 for a recipient whose certificate is missing or not valid now.
PDF_Base::B_EncryptionTD recipientSecurity(const QmFileInfo& settings, int sourceVersion,
                                           const QmCertInfos& certificates,
                                           std::vector<PDF_Base::B_RecipientTD>& recipients);

}  // namespace QMPlexaCP
