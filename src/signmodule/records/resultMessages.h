#pragma once

#include <string>

#include "signmodule/records/resultCodes.h"

namespace PdfDigSigSub {

// What a result means, in Japanese for a Japanese user, otherwise in English. The text is empty for
// WYN_SUCCESS.
std::u16string messageOf(WynErrCode code);
std::u16string messageOf(WynVerifyResult result);
std::u16string messageOf(WynCertResult result);

// The usual reason for this failure, as an English sentence. Empty when there is no usual reason, or when
// messageOf() already tells it.
std::string usualReason(WynErrCode code);

}  // namespace PdfDigSigSub
