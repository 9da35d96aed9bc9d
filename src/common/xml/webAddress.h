#pragma once

#include <unicode/unistr.h>

namespace TrelCommon {

inline bool isWebAddress(const icu::UnicodeString& uri) {
    const auto startsWith = [&](const char16_t* start, std::int32_t length) {
        return uri.caseCompare(0, length, start, 0) == 0;
    };
    return startsWith(u"http://", 7) || startsWith(u"https://", 8);
}

}  // namespace TrelCommon
