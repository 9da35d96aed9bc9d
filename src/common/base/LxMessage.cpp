#include "common/base/LxMessage.h"

#include <unicode/simpleformatter.h>

namespace TrelCommon {

using icu::UnicodeString;

// MessageFormat isn't used: it is in a library of 3 MB which nothing else here needs.
LxMessage::LxMessage(const UnicodeString& pattern, const UnicodeString& argument0,
                     const UnicodeString& argument1, const UnicodeString& argument2,
                     const UnicodeString& argument3) {
    UErrorCode status = U_ZERO_ERROR;
    const icu::SimpleFormatter formatter(pattern, 0, 4, status);
    const UnicodeString* const arguments[] = {&argument0, &argument1, &argument2, &argument3};
    formatter.formatAndAppend(arguments, 4, text_, nullptr, 0, status);
}

int getLibVersion() {
    return 401;
}

}  // namespace TrelCommon
