#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "digsign/export.h"
#include "digsign/http/httpLimits.h"
#include "platform/tcpConnection.h"

// Requests to time-stamp servers, OCSP responders and CRL distribution points by two independent transports:
// the platform's HTTP client (http, https, proxies, redirects), and a plain socket (http only) for servers
// that the first one cannot talk to. For the project's own sources.
//
// open() and request() return 0 for success and a negative number for a failure. They don't throw: -9998
// stands for an exception. Header texts are lines joined by "\r\n", without a final line break.
namespace le {

using Bytes = std::vector<unsigned char>;

// What HttpWinInet::request() returns when there is no connection, or when the server's certificate isn't
// trusted.
constexpr int noConnection = -1005;

class PDFSIGNER_EXPORT HttpConnect {
public:
    // Notes the address and sends nothing yet. Failures: -2001 bad address, -1001 out of memory.
    int open(const std::string& url);
    void reset();
    const std::string& lastError() const { return lastError_; }

protected:
    std::string address_;  // empty when not open
    std::string lastError_;
};

class PDFSIGNER_EXPORT HttpWinInet : public HttpConnect {
public:
    // `staysWithServer`: redirects may not lead to another scheme, host or port.
    explicit HttpWinInet(const quillmark::HttpLimits& limits, bool staysWithServer = false)
        : limits_(limits), staysWithServer_(staysWithServer) {}

    // Sends a POST, or a GET when the body is empty. Failures: -2002 not open, noConnection, -2005 status
    // other than 200, -2003 empty reply with a Content-Length, -2004 reply cut off, -1006 any other failure,
    // such as a time limit. An empty reply without a Content-Length is a success.
    int request(const Bytes& body, Bytes& response, const std::string& headers);
    // Why the last request failed, as an English sentence. Empty after a success and after some failures,
    // such as an empty reply.
    const std::string& failureText() const { return failureText_; }

private:
    std::string failureText_;
    quillmark::HttpLimits limits_;
    bool staysWithServer_;
};

class PDFSIGNER_EXPORT HttpSocket {
public:
    explicit HttpSocket(const quillmark::HttpLimits& limits) : limits_(limits) {}

    // Looks up the host. Failures: -2001 bad address, -1003 https, -1004 unknown host.
    int open(const std::string& url);
    // Sends a POST. Failures: -2002 not open, -1006 no connection, -2004 cut off, too slow or too large,
    // -1002 Content-Length missing or 0, -1001 status other than 200.
    int request(const char* headers, const Bytes& body, Bytes& response);
    void reset();

private:
    quillmark::HttpLimits limits_;
    std::string host_, path_, port_;
    std::vector<quillmark::SocketAddress> addresses_;  // empty when not open
};

// The next two functions send a request. They return true when the server answers with the status 200 and a
// body that is not empty.
PDFSIGNER_EXPORT bool postByWinInet(const char* url, const std::string& headers, const Bytes& body,
                                    Bytes& response);
PDFSIGNER_EXPORT bool postBySocket(const char* url, const std::string& headers, const Bytes& body,
                                   Bytes& response,
                                   const quillmark::HttpLimits& limits = PDF_DigSign::serverLimits().query);
// Sends one request by the platform's HTTP client. When that fails quickly, sends the request by a plain
// socket. `response` stays empty when neither gets a reply. Returns the result of the client's open() or
// request(). When the client fails, `failure` receives an English sentence with the reason, even if the
// socket then gets a reply.
int postByAnyTransport(const char* url, const std::string& headers, const Bytes& body, Bytes& response,
                       std::string* failure = nullptr,
                       const quillmark::HttpLimits& limits = PDF_DigSign::serverLimits().query);

}  // namespace le
