#pragma once

#include <unicode/unistr.h>

#include <string>

#include "common/uri/packageStreams.h"
#include "platform/httpClient.h"

namespace TrelCommon {

// Whether the data at this address comes from the web. A member of an archive comes from the web when the
// archive does.
inline bool isFromWeb(icu::UnicodeString address) {
    std::string archive;
    takeOutermostArchive(address).toString().tempSubString(0, 8).toUTF8String(archive);
    return quillmark::isWebAddress(archive);
}

}  // namespace TrelCommon
