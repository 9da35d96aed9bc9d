#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "digsign/export.h"

// The texts of HTTP as this library's two transports read them. For the library's own sources.
namespace le {

// Splits an address. Returns 1 for https, 0 for http or no scheme, -1 for another scheme and for addresses
// with blanks or control characters, which could forge headers. `path` (with the query) and `port` stay as
// they are when the address has none. User names and IPv6 addresses are not recognised.
PDFSIGNER_EXPORT int splitUrl(const std::string& url, std::string& host, std::string& path,
                              std::string& port);

struct ReplyHead {
    int status = -1;
    std::int64_t contentLength = 0;  // 0 also without this header
    std::size_t bodyStart = 0;
};

// Returns the head of a reply, or nothing while the empty line that ends the headers has not arrived.
PDFSIGNER_EXPORT std::optional<ReplyHead> parseReplyHead(std::string_view reply);

}  // namespace le
