#pragma once

// For the library's own sources.

#include <optional>
#include <string>

#include "operations/signing/digsignInfo.h"
#include "signmodule/pipeline/signing.h"

namespace PdfDigSigSub {

// Reads a text such as "20240131120000Z" as a time in UTC. Any letter may stand at the end in place of "Z".
// Returns nothing when the text can't be read in this way, or when the time doesn't exist.
std::optional<QMPlexaCP::QmDateInfo> signingTimeIn(const std::string& text);

// Returns WYN_ERROR_TIME_STAMP_SETTINGS when the kind of time stamp isn't available, or when it needs a
// server's address or an account that is missing. Otherwise returns WYN_SUCCESS.
WynErrCode checkTimeStampSettings(const WynSignInfo& info);

// Fills the description of the field that is to be signed: signer, texts, time stamp and appearance.
// `job.signInfo` and `job.certInfo` must not be null. `isNewField` tells whether the job has made fields.
WynErrCode describeSignature(QMPlexaCP::QmDigsignInfo& description, const signing::Job& job, bool isNewField);

// Why `define` gives no certificate to sign with, as an English sentence. `failure` is the result of
// describeSignature(). The sentence is empty unless this result is WYN_ERROR_PKCS12 or
// WYN_ERROR_NO_SIGN_CERTIFICATE.
std::string signerObstacle(WynErrCode failure, const WynCertDefine& define);

}  // namespace PdfDigSigSub
