#pragma once

#include <unicode/unistr.h>

namespace TrelCommon {

// Throw an LxError with the fixed text of its code. `sourceId` selects the operation from the list in the
// .cpp; an id without an operation gives an empty source. Pass LxEmptyString::EMPTY_VALUE for texts that a
// code doesn't use.
[[noreturn]] void throwLibError(unsigned short code, int sourceId, const icu::UnicodeString& argument,
                                const icu::UnicodeString& detail);
[[noreturn]] void throwIOError(unsigned short code, int sourceId, const icu::UnicodeString& text);

icu::UnicodeString getErrorSourceName(int sourceId);

}  // namespace TrelCommon
