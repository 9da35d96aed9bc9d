#pragma once

#include <unicode/unistr.h>

#include "common/export.h"

namespace TrelCommon {

// A text made from a pattern: {0} to {3} stand for the arguments. '{' in apostrophes is an ordinary
// character.
class TRELCOMMON_EXPORT LxMessage {
public:
    LxMessage(const icu::UnicodeString& pattern, const icu::UnicodeString& argument0,
              const icu::UnicodeString& argument1, const icu::UnicodeString& argument2,
              const icu::UnicodeString& argument3);

    const icu::UnicodeString& toString() const { return text_; }
    operator const icu::UnicodeString&() const { return text_; }

private:
    icu::UnicodeString text_;  // empty for a malformed pattern
};

TRELCOMMON_EXPORT int getLibVersion();

}  // namespace TrelCommon
