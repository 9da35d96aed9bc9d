#pragma once

// For the project's own sources; not installed.

#include "operations/toolkit.h"

namespace QMPlexaCP {

// As inputDigsign(), which also serves those who verify; but a document that can't be read is repaired first.
// Other readers show such documents, so that people want to sign them.
QMPLEXACP_EXPORT void inputToSign(QmToolkit& toolkit, std::istream& input, const char* password,
                                  const QmCertInfo& certificate);

}  // namespace QMPlexaCP
