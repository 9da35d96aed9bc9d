#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/export.h"

// Requests to http and https servers: fetchHttp() gives a whole reply, HttpDownload one that its reader pulls
// piece by piece. Both follow up to 5 redirects, check certificates and host names, and take their proxy from
// the environment. SSL_CERT_FILE names other trusted roots than the system's.
namespace quillmark {

struct HttpHeader {
    std::string name;
    std::string value;
};

// Zero is no limit.
struct HttpLimits {
    std::chrono::milliseconds connect{5000};  // name, connection and TLS
    std::chrono::milliseconds idle{60000};    // no byte in either direction while we wait for the server
    std::chrono::milliseconds whole{0};       // from the start of the request to the last byte
    std::int64_t bodyBytes = 16 << 20;        // of the reply
};

enum class HttpMethod { get, post };

struct HttpRequest {
    HttpMethod method = HttpMethod::get;
    // In UTF-8; goes out as escapedAddress() writes it.
    std::string address{};
    std::vector<HttpHeader> headers{};
    std::string body{};  // sent by post only, also through redirects
    HttpLimits limits{};
    bool staysWithServer = false;  // only redirects that keep scheme, host and port are followed
};

struct HttpFailure {
    enum class Kind {
        unavailable,  // curl cannot be set up
        address,      // not http or https, malformed, a redirect to such an address or one that is not to be
                      // followed, or too many redirects
        connection,   // unknown host, nobody listens, no common TLS
        timeLimit,    // one of the first three limits
        certificate,  // not trusted, or of another host
        noHttp,       // connected, but no valid HTTP answer came
        cutOff,       // the reply ended early or its body was malformed
        tooLarge,     // more than limits.bodyBytes
    };
    Kind kind;
    std::string text;
};

// Status and headers of the final reply. Any status is an answer, not a failure.
struct QUILLMARK_PLATFORM_EXPORT HttpHead {
    int status = 0;  // 0: no answer
    std::vector<HttpHeader> headers;

    // The first header of that name in any letter case; empty when there is none.
    std::string_view header(std::string_view name) const;
    // "text/xml" for "text/xml; charset=UTF-8".
    std::string_view contentType() const;
};

struct HttpReply {
    HttpHead head;
    std::string body;  // as sent by the server; empty after a failure
    std::optional<HttpFailure> failure;
};

QUILLMARK_PLATFORM_EXPORT HttpReply fetchHttp(const HttpRequest& request);

// A reply whose body is taken from the network only as fast as read() asks for it, in the calling thread.
class QUILLMARK_PLATFORM_EXPORT HttpDownload {
public:
    // Sends the request and waits for the head of the reply; head().status is 0 when none came.
    explicit HttpDownload(const HttpRequest& request);
    ~HttpDownload();
    HttpDownload(const HttpDownload&) = delete;
    HttpDownload& operator=(const HttpDownload&) = delete;

    const HttpHead& head() const;

    // Waits for at least one byte and gives the number written to the buffer. 0 is the end: the body is
    // complete exactly when failure() is then empty. All that arrived before a failure is handed out first.
    std::size_t read(std::span<char> buffer);
    const std::optional<HttpFailure>& failure() const;

private:
    struct State;
    std::unique_ptr<State> state_;
};

// Whether it begins with "http://" or "https://", in any case: no other is ever sent to.
QUILLMARK_PLATFORM_EXPORT bool isWebAddress(std::string_view address);

// What an address may not hold (blanks, control characters, non-ASCII) percent-encoded; escapes stay.
QUILLMARK_PLATFORM_EXPORT std::string escapedAddress(std::string_view address);

// Where a request to the address goes, as "https://example.org:8080": only ASCII, names of other scripts in
// the form in which they are looked up ("xn--..."). Empty when it goes nowhere.
QUILLMARK_PLATFORM_EXPORT std::string serverOf(std::string_view address);

// The User-Agent of every request: "QuillMark (" + version + ")".
QUILLMARK_PLATFORM_EXPORT std::string_view httpAgentName();

}  // namespace quillmark
