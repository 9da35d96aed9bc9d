#include <new>

#include "digsign/http/httpText.h"
#include "digsign/http/httpTransports.h"

namespace le {

using quillmark::HttpFailure;

namespace {

std::vector<quillmark::HttpHeader> headersOf(std::string_view text) {
    std::vector<quillmark::HttpHeader> headers;
    while (!text.empty()) {
        const std::size_t end = text.find("\r\n");
        const std::string_view line = text.substr(0, end);
        const std::size_t colon = line.find(':');
        const std::size_t value =
            colon == line.npos ? line.size() : std::min(line.find_first_not_of(' ', colon + 1), line.size());
        headers.push_back({std::string(line.substr(0, colon)), std::string(line.substr(value))});
        text.remove_prefix(end == text.npos ? text.size() : end + 2);
    }
    return headers;
}

std::string textOf(const HttpFailure& failure) {
    const char* what = "There is no connection to the server";
    switch (failure.kind) {
        case HttpFailure::Kind::address:
            what = "The server's address is wrong";
            break;
        case HttpFailure::Kind::timeLimit:
            what = "The server did not answer in time";
            break;
        case HttpFailure::Kind::certificate:
            what = "The server's certificate is not trusted";
            break;
        case HttpFailure::Kind::noHttp:
        case HttpFailure::Kind::cutOff:
        case HttpFailure::Kind::tooLarge:
            what = "The server's answer could not be read";
            break;
        default:
            break;
    }
    return what + (failure.text.empty() ? "." : " (" + failure.text + ").");
}

int codeOf(HttpFailure::Kind kind) {
    switch (kind) {
        case HttpFailure::Kind::connection:
        case HttpFailure::Kind::certificate:
            return noConnection;
        case HttpFailure::Kind::cutOff:
            return -2004;
        default:
            return -1006;
    }
}

}  // namespace

int HttpConnect::open(const std::string& url) {
    reset();
    try {
        std::string host, path = "/", port;
        const int scheme = splitUrl(url, host, path, port);
        if (scheme < 0 || host.empty()) {
            return -2001;
        }
        address_ = (scheme == 1 ? "https://" : "http://") + host + (port.empty() ? "" : ":" + port) + path;
    } catch (const std::bad_alloc&) {
        return -1001;
    }
    return 0;
}

void HttpConnect::reset() {
    address_.clear();
}

int HttpWinInet::request(const Bytes& body, Bytes& response, const std::string& headers) {
    response.clear();
    failureText_.clear();
    if (address_.empty()) {
        return -2002;
    }
    try {
        const quillmark::HttpReply reply = quillmark::fetchHttp(
            {.method = body.empty() ? quillmark::HttpMethod::get : quillmark::HttpMethod::post,
             .address = address_,
             .headers = headersOf(headers),
             .body = std::string(body.begin(), body.end()),
             .limits = limits_,
             .staysWithServer = staysWithServer_});
        if (reply.head.status != 0 && reply.head.status != 200) {
            lastError_ = "Http status error = " + std::to_string(reply.head.status);
            failureText_ =
                "The server answered with the HTTP status " + std::to_string(reply.head.status) + ".";
            return -2005;
        }
        if (reply.failure) {
            lastError_ = reply.failure->text;
            failureText_ = textOf(*reply.failure);
            return codeOf(reply.failure->kind);
        }
        if (reply.body.empty() && !reply.head.header("Content-Length").empty()) {
            return -2003;
        }
        response.assign(reply.body.begin(), reply.body.end());
        return 0;
    } catch (const std::exception& error) {
        lastError_ = error.what();
        return -9998;
    }
}

bool postByWinInet(const char* url, const std::string& headers, const Bytes& body, Bytes& response) {
    HttpWinInet client(PDF_DigSign::serverLimits().query);
    return client.open(url) >= 0 && client.request(body, response, headers) >= 0 && !response.empty();
}

int postByAnyTransport(const char* url, const std::string& headers, const Bytes& body, Bytes& response,
                       std::string* failure, const quillmark::HttpLimits& limits) {
    const auto start = std::chrono::steady_clock::now();
    HttpWinInet client(limits);
    int result = client.open(url);
    const bool isAddress = result >= 0;
    if (isAddress) {
        result = client.request(body, response, headers);
    }
    if (!response.empty()) {
        return result;
    }
    if (failure) {
        *failure = !isAddress                     ? "The server's address is wrong."
                   : client.failureText().empty() ? "The server's answer is empty."
                                                  : client.failureText();
    }
    // After a time-out a second try would take as long again.
    if (std::chrono::steady_clock::now() - start < limits.connect) {
        postBySocket(url, headers, body, response, limits);
    }
    return result;
}

}  // namespace le
