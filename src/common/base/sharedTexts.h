#pragma once

#include <unicode/unistr.h>

#include "common/export.h"

namespace TrelCommon {

// The empty text, for arguments that aren't given and for results that say nothing. EMPTY_VALUE is made
// before every other static object of this library.
class TRELCOMMON_EXPORT LxEmptyString : public icu::UnicodeString {
public:
    LxEmptyString() = default;

    static const LxEmptyString EMPTY_VALUE;
};

// Stands for "no text", for example as the value of a missing attribute. It isn't equal to the empty text.
class TRELCOMMON_EXPORT LxBogusString : public icu::UnicodeString {
public:
    LxBogusString() { setToBogus(); }

    static const LxBogusString BOGUS_VALUE;
};

}  // namespace TrelCommon
