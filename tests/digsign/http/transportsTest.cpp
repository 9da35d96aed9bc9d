/*
 * Sends the same requests through HttpWinInet and HttpSocket to a local server and compares result
 * codes and response bytes. askBoth opens and asks with each client in turn, so one call normally
 * gives the server two requests. The clients may report different codes for the same fault, which
 * is why the tables hold one column for each. Splitting addresses is tested on its own, without a
 * server.
 */
#include <gtest/gtest.h>

#include "digsign/http/httpText.h"
#include "digsign/http/httpTransports.h"
#include "support/localHttpServer.h"
#include "support/runTool.h"
#include "support/texts.h"

using namespace std::chrono_literals;
using Reply = LocalHttpServer::Reply;

namespace {

// The zero byte in the middle shows whether a client sends the body by its length or stops as if
// it were a C string.
const le::Bytes body = {'q', 0, '\n'};

struct Outcome {
    int winInet, socket;
    le::Bytes winInetResponse, socketResponse;
};

Outcome askBoth(const std::string& address, const quillmark::HttpLimits& limits) {
    // The first header has no space after its colon, the second has another colon in its value,
    // and the last line has no line end. The server must still see the values
    // "application/ocsp-request" and "a: b".
    const std::string headers = "Content-Type:application/ocsp-request\r\nX-Other: a: b";
    Outcome outcome;
    le::HttpWinInet winInet(limits);
    outcome.winInet = winInet.open(address);
    // A request is made only after open returned 0; otherwise the code from open is the outcome
    // and the response stays empty.
    if (outcome.winInet == 0) {
        outcome.winInet = winInet.request(body, outcome.winInetResponse, headers);
    }
    le::HttpSocket socket(limits);
    outcome.socket = socket.open(address);
    if (outcome.socket == 0) {
        outcome.socket = socket.request(headers.c_str(), body, outcome.socketResponse);
    }
    return outcome;
}

// Short time limits are only for requests that never get a whole answer. Other requests may take long on a
// busy machine.
quillmark::HttpLimits limitsFor(const Reply& reply) {
    // A reply of 1000 bytes at 100 ms each would take 100 seconds. Its pauses are shorter than the
    // idle limit of 300 ms, so the whole limit of 900 ms has to end it.
    const bool isSlow = reply.silent || reply.perByte > 0ms;
    return isSlow ? quillmark::HttpLimits{.idle = 300ms, .whole = 900ms, .bodyBytes = 1000}
                  : quillmark::HttpLimits{.bodyBytes = 1000};
}

}  // namespace

TEST(HttpTransports, SplitAddresses) {
    // The result is 0 for http or no scheme, 1 for https and -1 for a refused address. The parts
    // start as "old", which shows what splitUrl leaves alone: everything on refusal, and a path or
    // port that the address lacks. A query right after the host gets a slash, so "?a=/b" becomes
    // "/?a=/b". The explicit length 13 keeps the zero byte in the last address.
    const struct {
        std::string url;
        int result;
        std::string host, path, port;
    } cases[] = {
        {"HTTP://Stamp.Example:8080/TSA?a=b", 0, "Stamp.Example", "/TSA?a=b", "8080"},
        {"https://host", 1, "host", "old", "old"},
        {"http://host:1?a=/b", 0, "host", "/?a=/b", "1"},
        {"host/path:1", -1, "old", "old", "old"},
        {"host/path", 0, "host", "/path", "old"},
        {"ftp://host/", -1, "old", "old", "old"},
        {"http://host/a\r\nX-Forged: 1", -1, "old", "old", "old"},
        {"http://host/a b", -1, "old", "old", "old"},
        {"http://host/\x7F", -1, "old", "old", "old"},
        {std::string("http://host/\0", 13), -1, "old", "old", "old"},
    };
    for (const auto& expected : cases) {
        std::string host = "old", path = "old", port = "old";
        EXPECT_EQ(le::splitUrl(expected.url, host, path, port), expected.result) << expected.url;
        EXPECT_EQ(host + " " + path + " " + port, expected.host + " " + expected.path + " " + expected.port)
            << expected.url;
    }
}

TEST(HttpTransports, SendTheRequest) {
    LocalHttpServer server([](const auto&) { return Reply{.body = std::string("a\0b", 3)}; });
    const Outcome outcome = askBoth(server.address(""), {});
    EXPECT_EQ(outcome.winInet, 0);
    EXPECT_EQ(outcome.socket, 0);
    EXPECT_EQ(outcome.winInetResponse, bytesOf(std::string("a\0b", 3)));
    EXPECT_EQ(outcome.socketResponse, outcome.winInetResponse);
    // One request from each client. This stops the test on a mismatch, since the checks in the
    // loop would pass unnoticed on an empty list.
    ASSERT_EQ(server.requests().size(), 2u);
    for (const auto& request : server.requests()) {
        EXPECT_EQ(request.method + " " + request.target, "POST /");
        EXPECT_EQ(request.header("Content-Type"), "application/ocsp-request");
        EXPECT_EQ(request.header("X-Other"), "a: b");
        EXPECT_EQ(request.header("User-Agent"), quillmark::httpAgentName());
        EXPECT_EQ(request.header("Host"), "127.0.0.1:" + std::to_string(server.port()));
        EXPECT_EQ(bytesOf(request.body), body);
    }
    // Asking before open gives -2002. After open, an empty body turns the request into a GET,
    // where the requests above with a body were POSTs.
    le::HttpWinInet client({});
    le::Bytes response;
    EXPECT_EQ(client.request({}, response, ""), -2002);
    client.open(server.address("/list"));
    EXPECT_EQ(client.request({}, response, ""), 0);
    EXPECT_EQ(server.requests().back().method, "GET");
}

TEST(HttpTransports, TellWhatWentWrong) {
    const std::string ok = "HTTP/1.1 200 OK\r\n";
    // The columns after the reply are the WinInet code, the socket code and the expected response,
    // empty unless given. Replies of 1000 and 1001 bytes lie on both sides of the bodyBytes limit.
    // Of the 12 bytes sent after "Content-Length: 10" the last two must be dropped. The huge
    // length is the largest signed 64-bit number, so adding anything to it would overflow.
    const struct {
        const char* what;
        Reply reply;
        int winInet, socket;
        std::string response{};
    } cases[] = {
        {"status 404", {.status = 404, .body = "missing"}, -2005, -1001},
        {"empty", {}, -2003, -1002},
        {"cut off", {.body = "0123456789", .closeAfter = 5}, -2004, -2004},
        {"no length", {.raw = ok + "\r\nabc"}, 0, -1002},
        {"longer than announced", {.raw = ok + "Content-Length: 10\r\n\r\n0123456789ab"}, 0, 0, "0123456789"},
        {"no end of the headers", {.raw = ok + "Content-Length: 3\r\n"}, -1006, -2004},
        {"no HTTP", {.raw = "220 mail\r\n\r\n"}, -1006, -1002},
        {"silent", {.silent = true}, -1006, -2004},
        {"a byte now and then", {.body = std::string(1000, 'x'), .perByte = 100ms}, -1006, -2004},
        {"too large", {.body = std::string(1001, 'x')}, -1006, -2004},
        {"as large as allowed", {.body = std::string(1000, 'x')}, 0, 0, std::string(1000, 'x')},
        {"endless headers", {.raw = ok + std::string(8 << 20, 'x')}, -1006, -2004},
        {"huge length", {.raw = ok + "Content-Length: 9223372036854775807\r\n\r\nabc"}, -2004, -2004},
        {"redirected to a file",
         {.status = 302, .headers = {{"Location", "file:///dev/zero"}}},
         -1006,
         -1002},
    };
    for (const auto& expected : cases) {
        LocalHttpServer server([&](const auto&) { return expected.reply; });
        const Outcome outcome = askBoth(server.address("/"), limitsFor(expected.reply));
        EXPECT_EQ(outcome.winInet, expected.winInet) << expected.what;
        EXPECT_EQ(outcome.socket, expected.socket) << expected.what;
        // The WinInet response is compared only where the table expects bytes. The socket response
        // is compared in every case, so it must be empty after a failure.
        if (!expected.response.empty()) {
            EXPECT_EQ(outcome.winInetResponse, bytesOf(expected.response)) << expected.what;
        }
        EXPECT_EQ(outcome.socketResponse, bytesOf(expected.response)) << expected.what;
    }
    // Nothing should listen on the free port, and names under .invalid are reserved never to
    // resolve. The socket client tells these two apart, while WinInet gives -1005 for both. The
    // last two addresses must fail with -2001; the space in the last one would otherwise end the
    // target early in the request line.
    for (const auto& [address, winInet, socket] :
         {std::tuple("http://127.0.0.1:" + std::to_string(freePort()) + "/", -1005, -1006),
          {"http://no-such-host.invalid/", -1005, -1004},
          {"ftp://127.0.0.1/", -2001, -2001},
          {"http://127.0.0.1/ HTTP/1.1", -2001, -2001}}) {
        const Outcome outcome = askBoth(address, {.connect = 5000ms});
        EXPECT_EQ(outcome.winInet, winInet) << address;
        EXPECT_EQ(outcome.socket, socket) << address;
    }
}

TEST(HttpTransports, EndWithTheAnnouncedBytes) {
    // The connection stays open after the body, so its closing can't mark the end: both clients
    // have to stop after the announced three bytes. An idle limit of 0 must not keep those bytes
    // from arriving.
    LocalHttpServer server([](const auto&) { return Reply{.body = "abc", .keepOpen = true}; });
    const Outcome outcome = askBoth(server.address(), {.idle = 0ms});
    EXPECT_EQ(outcome.winInetResponse, bytesOf("abc"));
    EXPECT_EQ(outcome.socketResponse, bytesOf("abc"));
}
