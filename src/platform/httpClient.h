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

// Requests to http and https servers: fetchHttp() gives a whole reply, HttpDownload gives its body piece by
// piece. Both follow up to 5 redirects, check certificates and host names, and take their proxy from the
// environment. SSL_CERT_FILE can name a file of trusted roots, which then replace all those of the system.
namespace quillmark {

struct HttpHeader {
    std::string name;
    std::string value;
};

// A limit of zero means no limit.
struct HttpLimits {
    std::chrono::milliseconds connect{5000};  // for finding the host, connecting and starting TLS
    std::chrono::milliseconds idle{60000};    // the longest wait without a byte in either direction
    std::chrono::milliseconds whole{0};       // from the start of the request to the last byte
    std::int64_t bodyBytes = 16 << 20;        // for the body of the reply
};

enum class HttpMethod { get, post };

struct HttpRequest {
    HttpMethod method = HttpMethod::get;
    // The address in UTF-8; it is sent as escapedAddress() writes it.
    std::string address{};
    std::vector<HttpHeader> headers{};
    std::string body{};  // sent only with `post`, and sent again after each redirect
    HttpLimits limits{};
    bool staysWithServer = false;  // follow a redirect only when scheme, host and port stay the same
    // Follow a redirect only into the folder of this address, or the same folder by https; empty: anywhere.
    std::string folder{};
};

struct HttpFailure {
    enum class Kind {
        unavailable,  // curl cannot be set up
        // The address, or that of a redirect, is malformed or isn't http or https. Also for too many
        // redirects, for a redirect that the request forbids, and for a header that can't be sent.
        address,
        connection,  // the host is unknown, nobody listens or answers there, or TLS fails
        timeLimit,   // there is a connection, but the limit for idle or whole was reached
        // The server's certificate isn't trusted, or belongs to another host. Also when SSL_CERT_FILE can't
        // be read.
        certificate,
        noHttp,    // connected, but no valid HTTP answer came
        cutOff,    // the reply ended early or its body was malformed
        tooLarge,  // the body is longer than limits.bodyBytes
    };
    Kind kind;
    std::string text;
};

// Status and headers of the final reply. A status such as 404 is an answer, too, not a failure.
struct QUILLMARK_PLATFORM_EXPORT HttpHead {
    int status = 0;  // 0: no final reply came, and `headers` means nothing
    std::vector<HttpHeader> headers;
    std::string address{};  // where a redirect has led; empty without one

    // Returns the value of the first header with this name, or an empty text when there is none. Upper and
    // lower case count as the same.
    std::string_view header(std::string_view name) const;
    // The type alone: "text/xml" for "text/xml; charset=UTF-8".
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

    // Waits for at least one byte, and returns the number of bytes written to the buffer, which must not be
    // empty. Returns 0 when nothing more will come. The body is then complete if failure() is empty, and
    // otherwise cut off. All bytes that arrived before a failure are given first.
    std::size_t read(std::span<char> buffer);
    const std::optional<HttpFailure>& failure() const;

private:
    struct State;
    std::unique_ptr<State> state_;
};

// Whether the address begins with "http://" or "https://", in upper or lower case. Requests go to no other
// address.
QUILLMARK_PLATFORM_EXPORT bool isWebAddress(std::string_view address);

// The address with all forbidden characters escaped, such as blanks, control characters and non-ASCII.
// Escapes that the address already has stay.
QUILLMARK_PLATFORM_EXPORT std::string escapedAddress(std::string_view address);

// Returns the server to which a request for the address goes, as "https://example.org:8080". The port is left
// out when it is the usual one. The text is only ASCII: names in other scripts have the form in which they
// are looked up ("xn--..."). It is empty when the address is malformed, or when curl can't be used.
QUILLMARK_PLATFORM_EXPORT std::string serverOf(std::string_view address);

// Whether a request for `address` goes to the folder of `document`, or below it. Scheme, host, port and user
// are the same then, and no escape such as "%2e%2e" can lead the server above this folder.
QUILLMARK_PLATFORM_EXPORT bool isBesideOrBelow(std::string_view document, std::string_view address);

// The User-Agent of every request: "QuillMark (" + version + ")".
QUILLMARK_PLATFORM_EXPORT std::string_view httpAgentName();

}  // namespace quillmark
