#include "digsign/http/httpText.h"

#include <algorithm>
#include <charconv>

namespace le {

namespace {

std::string lowered(std::string_view text) {
    std::string result(text);
    std::transform(result.begin(), result.end(), result.begin(),
                   [](char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c; });
    return result;
}

template <typename Number>
Number leadingNumber(std::string_view text, Number otherwise) {
    Number number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    return error == std::errc() && number >= 0 ? number : otherwise;
}

}  // namespace

int splitUrl(const std::string& url, std::string& host, std::string& path, std::string& port) {
    constexpr std::string_view http = "http://", https = "https://";
    const auto isControl = [](char c) { return static_cast<unsigned char>(c) <= 0x20 || c == 0x7F; };
    if (std::any_of(url.begin(), url.end(), isControl)) {
        return -1;
    }
    const std::string scheme = lowered(url.substr(0, https.size()));
    const bool isSecure = scheme == https;
    std::string rest = url;
    if (isSecure) {
        rest.erase(0, https.size());
    } else if (scheme.starts_with(http)) {
        rest.erase(0, http.size());
    } else if (url.find(':') != url.npos) {
        return -1;
    }
    if (const std::size_t start = rest.find_first_of("/?"); start != rest.npos) {
        path = (rest[start] == '/' ? "" : "/") + rest.substr(start);
        rest.erase(start);
    }
    if (const std::size_t colon = rest.find(':'); colon != rest.npos) {
        port = rest.substr(colon + 1);
        rest.erase(colon);
    }
    host = rest;
    return isSecure ? 1 : 0;
}

std::optional<ReplyHead> parseReplyHead(std::string_view reply) {
    constexpr std::string_view lengthHeader = "content-length:";
    ReplyHead head;
    std::size_t start = 0;
    while (true) {
        const std::size_t end = reply.find_first_of("\r\n", start);
        if (end == reply.npos || (reply[end] == '\r' && end + 1 == reply.size())) {  // a '\n' may follow
            return std::nullopt;
        }
        const std::string line = lowered(reply.substr(start, end - start));
        start = end + (reply.substr(end, 2) == "\r\n" ? 2 : 1);
        if (line.empty()) {
            head.bodyStart = start;
            return head;
        }
        if (line.starts_with("http")) {
            const std::size_t blank = line.find(' ');
            head.status =
                blank == line.npos ? -1 : leadingNumber(std::string_view(line).substr(blank + 1, 3), -1);
        } else if (line.starts_with(lengthHeader)) {
            std::string_view value = std::string_view(line).substr(lengthHeader.size());
            value.remove_prefix(value.starts_with(' ') ? 1 : 0);
            head.contentLength = leadingNumber<std::int64_t>(value, 0);
        }
    }
}

}  // namespace le
