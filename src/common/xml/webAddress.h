#pragma once

#include <unicode/unistr.h>

#include <string>

#include "platform/httpClient.h"

namespace TrelCommon {

inline bool isWebAddress(const icu::UnicodeString& uri) {
    std::string start;
    uri.tempSubString(0, 8).toUTF8String(start);
    return quillmark::isWebAddress(start);
}

}  // namespace TrelCommon
