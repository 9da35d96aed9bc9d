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

// Opens an address, and changes it to the address where the data really is: a redirect may have led somewhere
// else. Returns null when it can't be opened. See AddressUse for the other two parameters.
inline std::unique_ptr<std::istream> openHere(LxUri& uri, const icu::UnicodeString& folder,
                                              bool& hasLeftFolder) {
    icu::UnicodeString address;
    auto stream =
        openAddress(uri, {.redirectedTo = &address, .folder = folder, .hasLeftFolder = &hasLeftFolder});
    if (address.isEmpty()) {
        address = uri;
    }
    if (isFromWeb(address) && address.lastIndexOf(u'/') == address.indexOf(u"://") + 2) {
        address += u'/';  // "http://example.org" has no folder
    }
    uri = address == uri.toString() ? uri : LxUri(address);
    return stream;
}

}  // namespace TrelCommon
