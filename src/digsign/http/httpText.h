#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "digsign/export.h"

// Functions that read addresses and the heads of HTTP replies. For the library's own sources.
namespace le {

// Splits an address. Returns 1 for https and 0 for http. An address without a scheme counts as http, but only
// if it has no colon. Returns -1 for all other addresses, and for addresses with blanks or control
// characters, which could forge headers. `path` receives the path with the query. `path` and `port` keep
// their values when the address has no such part. User names and IPv6 addresses are not recognised.
PDFSIGNER_EXPORT int splitUrl(const std::string& url, std::string& host, std::string& path,
                              std::string& port);

struct ReplyHead {
    int status = -1;
    std::int64_t contentLength = 0;  // 0 when the header is missing or has no number
    std::size_t bodyStart = 0;
};

// Returns the head of a reply, or nothing while the empty line that ends the headers has not arrived.
PDFSIGNER_EXPORT std::optional<ReplyHead> parseReplyHead(std::string_view reply);

}  // namespace le
