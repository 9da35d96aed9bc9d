#pragma once

#include <unicode/unistr.h>

#include "common/export.h"

namespace TrelCommon {

class TRELCOMMON_EXPORT LxUtil {
public:
    static icu::UnicodeString toString(int number);  // decimal, whatever the locale
};

}  // namespace TrelCommon
