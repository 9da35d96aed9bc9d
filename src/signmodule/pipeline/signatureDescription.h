#pragma once

// For the library's own sources.

#include <optional>
#include <string>

#include "operations/signing/digsignInfo.h"
#include "signmodule/pipeline/signing.h"

namespace PdfDigSigSub {

// The time in a text such as "20240131120000Z": 14 digits, in UTC, and one letter. Returns nothing for any
// other text, and for a time that doesn't exist.
std::optional<QMPlexaCP::QmDateInfo> signingTimeIn(const std::string& text);

// Returns WYN_ERROR_TIME_STAMP_SETTINGS when the kind of time stamp isn't available, or when it needs a
// server's address or an account that is missing. Otherwise returns WYN_SUCCESS.
WynErrCode checkTimeStampSettings(const WynSignInfo& info);

// Fills the description of the field that is to be signed: signer, texts, time stamp and appearance.
// `job.signInfo` and `job.certInfo` must not be null. `isNewField` tells whether the job has made fields.
WynErrCode describeSignature(QMPlexaCP::QmDigsignInfo& description, const signing::Job& job, bool isNewField);

// Why describeSignature() found no signer in `define`, as an English sentence; empty for other failures.
std::string signerObstacle(WynErrCode failure, const WynCertDefine& define);

}  // namespace PdfDigSigSub
