#include <algorithm>
#include <array>
#include <charconv>
#include <exception>

#include "digsign/http/httpText.h"
#include "digsign/http/httpTransports.h"

// A reply is complete when its body has as many bytes as the header Content-Length says. The code doesn't
// wait for the end of the connection, because some servers keep the connection open despite
// "Connection:close".

namespace le {

namespace {

constexpr std::size_t largestHead = 64 << 10;

std::optional<std::uint16_t> portOf(const std::string& text) {
    std::uint16_t port = 80;
    const char* end = text.data() + text.size();
    const auto [rest, error] = std::from_chars(text.data(), end, port);
    return text.empty() || (error == std::errc() && rest == end && port != 0) ? std::optional(port)
                                                                              : std::nullopt;
}

int receiveReply(quillmark::TcpConnection& connection, std::int64_t largestBody, Bytes& response) {
    std::string reply;
    std::optional<ReplyHead> head;
    std::array<char, 16384> piece;
    const auto isTooLarge = [&] { return head && largestBody > 0 && head->contentLength > largestBody; };
    const auto isComplete = [&] {
        return head && !isTooLarge() &&
               reply.size() - head->bodyStart >= static_cast<std::uint64_t>(head->contentLength);
    };
    while (!isComplete()) {
        const std::size_t length = connection.receive(piece);
        reply.append(piece.data(), length);
        if (!head) {
            head = parseReplyHead(reply);
        }
        if (length == 0 || isTooLarge() || (!head && reply.size() > largestHead)) {
            break;
        }
    }
    if (!isComplete()) {
        return -2004;
    }
    if (head->contentLength == 0) {
        return -1002;
    }
    if (head->status != 200) {
        return -1001;
    }
    const auto body = reply.begin() + static_cast<std::ptrdiff_t>(head->bodyStart);
    response.assign(body, body + head->contentLength);
    return 0;
}

}  // namespace

int HttpSocket::open(const std::string& url) {
    reset();
    try {
        path_ = "/";
        const int scheme = splitUrl(url, host_, path_, port_);
        const std::optional<std::uint16_t> port = portOf(port_);
        if (scheme < 0 || !port) {
            return -2001;
        }
        if (scheme == 1) {
            return -1003;
        }
        port_ = std::to_string(*port);
        addresses_ = quillmark::resolveHost(host_, *port, limits_.connect);
        return addresses_.empty() ? -1004 : 0;
    } catch (const std::exception&) {
        return -9998;
    }
}

int HttpSocket::request(const char* headers, const Bytes& body, Bytes& response) {
    response.clear();
    if (addresses_.empty()) {
        return -2002;
    }
    try {
        quillmark::TcpConnection connection(
            addresses_, {.connect = limits_.connect, .idle = limits_.idle, .whole = limits_.whole});
        if (!connection.isOpen()) {
            return -1006;
        }
        std::string message = "POST " + path_ + " HTTP/1.1\r\nHost:" + host_ + ":" + port_ +
                              "\r\nUser-Agent:" + std::string(quillmark::httpAgentName()) + "\r\n";
        if (headers) {
            message += headers + std::string("\r\n");
        }
        message += "Content-Length:" + std::to_string(body.size()) + "\r\nConnection:close\r\n\r\n";
        message.append(body.begin(), body.end());
        // A failure to send everything doesn't matter: a server may answer before it has read the whole
        // request.
        connection.send(message);
        return receiveReply(connection, limits_.bodyBytes, response);
    } catch (const std::exception&) {
        return -9998;
    }
}

void HttpSocket::reset() {
    host_.clear();
    path_.clear();
    port_.clear();
    addresses_.clear();
}

bool postBySocket(const char* url, const std::string& headers, const Bytes& body, Bytes& response,
                  const quillmark::HttpLimits& limits) {
    HttpSocket client(limits);
    return client.open(url) >= 0 &&
           client.request(headers.empty() ? nullptr : headers.c_str(), body, response) >= 0 &&
           !response.empty();
}

}  // namespace le
