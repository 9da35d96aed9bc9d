#pragma once

#include "signmodule/records/resultCodes.h"

// The result when an operation went well but its output didn't take everything: the same for standard
// streams and for callbacks.
namespace PdfDigSigSub::outputFailure {

inline constexpr WynErrCode sign = WYN_ERROR_SIGN_OUTPUT;
inline constexpr WynErrCode target = WYN_ERROR_TARGET;
inline constexpr WynErrCode embed = WYN_ERROR_EMBED;
inline constexpr WynErrCode addTimeStamp = WYN_ERROR_ADD_TIME_STAMP;
inline constexpr WynErrCode inspect = WYN_ERROR_INSPECT_OUTPUT;
inline constexpr WynErrCode message = WYN_ERROR_OUTPUT_DATA;

}  // namespace PdfDigSigSub::outputFailure
