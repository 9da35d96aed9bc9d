#pragma once

#include <unicode/unistr.h>

namespace TrelCommon {

// Throw an LxError with the fixed text of its code. `sourceId` tells which operation failed: it is an index
// of the list in throwError.cpp. When the list has no such operation, the source of the error is empty. Pass
// LxEmptyString::EMPTY_VALUE for texts that a code doesn't use.
[[noreturn]] void throwLibError(unsigned short code, int sourceId, const icu::UnicodeString& argument,
                                const icu::UnicodeString& detail);
[[noreturn]] void throwIOError(unsigned short code, int sourceId, const icu::UnicodeString& text);

icu::UnicodeString getErrorSourceName(int sourceId);

}  // namespace TrelCommon
