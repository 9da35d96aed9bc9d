// HttpDownload runs a curl transfer only until the part has arrived that the caller waits for: first the
// headers, later some bytes of the body. fetchHttp() reads such a download to its end. curl itself checks the
// time limit for connecting. State::drive() checks the other time limits.
#include "platform/httpClient.h"

#define CURL_DISABLE_TYPECHECK
#include <curl/curl.h>

#include <algorithm>
#include <array>
#include <climits>
#include <cstdlib>
#include <cstring>
#include <stdexcept>
#include <utility>

#include "platform/cryptoErrors.h"
#include "platform/cryptoStartup.h"
#include "platform/hexText.h"
#include "platform/lateFunction.h"
#include "platform/owner.h"
#include "platform/withoutPipeSignal.h"

// curl also defines these two functions as macros, which only check the number of arguments.
#undef curl_easy_getinfo
#undef curl_easy_setopt

namespace quillmark {

namespace {

QUILLMARK_LATE_FUNCTION(QUILLMARK_CURL, curl_easy_cleanup);
QUILLMARK_LATE_FUNCTION(QUILLMARK_CURL, curl_easy_getinfo);
QUILLMARK_LATE_FUNCTION(QUILLMARK_CURL, curl_easy_init);
QUILLMARK_LATE_FUNCTION(QUILLMARK_CURL, curl_easy_setopt);
QUILLMARK_LATE_FUNCTION(QUILLMARK_CURL, curl_easy_strerror);
QUILLMARK_LATE_FUNCTION(QUILLMARK_CURL, curl_free);
QUILLMARK_LATE_FUNCTION(QUILLMARK_CURL, curl_global_init);
QUILLMARK_LATE_FUNCTION(QUILLMARK_CURL, curl_multi_add_handle);
QUILLMARK_LATE_FUNCTION(QUILLMARK_CURL, curl_multi_cleanup);
QUILLMARK_LATE_FUNCTION(QUILLMARK_CURL, curl_multi_info_read);
QUILLMARK_LATE_FUNCTION(QUILLMARK_CURL, curl_multi_init);
QUILLMARK_LATE_FUNCTION(QUILLMARK_CURL, curl_multi_perform);
QUILLMARK_LATE_FUNCTION(QUILLMARK_CURL, curl_multi_poll);
QUILLMARK_LATE_FUNCTION(QUILLMARK_CURL, curl_multi_remove_handle);
QUILLMARK_LATE_FUNCTION(QUILLMARK_CURL, curl_slist_append);
QUILLMARK_LATE_FUNCTION(QUILLMARK_CURL, curl_slist_free_all);
QUILLMARK_LATE_FUNCTION(QUILLMARK_CURL, curl_url);
QUILLMARK_LATE_FUNCTION(QUILLMARK_CURL, curl_url_cleanup);
QUILLMARK_LATE_FUNCTION(QUILLMARK_CURL, curl_url_get);
QUILLMARK_LATE_FUNCTION(QUILLMARK_CURL, curl_url_set);

using Clock = std::chrono::steady_clock;
using std::chrono::milliseconds;

constexpr std::size_t largestHead = 256 << 10;

bool equalInAnyCase(std::string_view a, std::string_view b) {
    return a.size() == b.size() && strncasecmp(a.data(), b.data(), a.size()) == 0;
}

std::string_view trimmed(std::string_view text) {
    const std::size_t first = text.find_first_not_of(" \t\r\n");
    return first == text.npos ? std::string_view()
                              : text.substr(first, text.find_last_not_of(" \t\r\n") - first + 1);
}

bool isHexDigit(char character) {
    return hexDigitValue(character) >= 0;
}

// Why curl can't be used; empty when it can. After a failure the next call tries again, because the reason
// may be gone by then, such as too many open files.
std::string obstacle() {
    startCrypto();
    try {
        [[maybe_unused]] static const bool isReady = [] {
            if (curl_global_init(CURL_GLOBAL_DEFAULT) != CURLE_OK) {
                throw std::runtime_error("curl cannot be set up");
            }
            return true;
        }();
        return {};
    } catch (const std::runtime_error& error) {  // also thrown when curl is missing
        return error.what();
    }
}

// The parts of an address as curl sends them: "." and ".." are resolved. Null when the address is malformed.
using ParsedAddress = Owner<CURLU, curl_url_cleanup>;
ParsedAddress parsed(std::string_view address) {
    ParsedAddress parts(obstacle().empty() ? curl_url() : nullptr);
    const bool isGood =
        parts && curl_url_set(parts.get(), CURLUPART_URL, escapedAddress(address).c_str(), 0) == CURLUE_OK;
    return isGood ? std::move(parts) : nullptr;
}

std::string partOf(const ParsedAddress& address, CURLUPart part) {
    char* text = nullptr;
    const CURLUcode code = curl_url_get(address.get(), part, &text, 0);
    const Owner<char, curl_free> owner(text);
    return code == CURLUE_OK ? text : "";
}

// Whether a server may take a part of the path for "..". Some undo escapes twice, take "\" for "/", or ignore
// what follows a ";".
bool mayGoUp(std::string path) {
    for (int times = 0; path.find('%') != std::string::npos; ++times) {
        const std::string plain = withoutEscapes(path);
        if (plain == path) {
            break;
        }
        if (times == 3) {
            return true;
        }
        path = plain;
    }
    std::replace(path.begin(), path.end(), '\\', '/');
    for (std::size_t start = 0; start <= path.size();) {
        const std::size_t end = std::min(path.find('/', start), path.size());
        const std::string_view name = std::string_view(path).substr(start, end - start);
        if (name.substr(0, name.find(';')) == "..") {
            return true;
        }
        start = end + 1;
    }
    return false;
}

bool isSendable(const HttpHeader& header) {
    constexpr std::string_view signs = "!#$%&'*+-.^_`|~";
    return !header.name.empty() && std::all_of(header.name.begin(), header.name.end(), [&](char c) {
        return std::isalnum(static_cast<unsigned char>(c)) || signs.find(c) != signs.npos;
    }) && header.value.find_first_of(std::string_view("\r\n\0", 3)) == std::string::npos;
}

}  // namespace

bool isWebAddress(std::string_view address) {
    return equalInAnyCase(address.substr(0, 7), "http://") ||
           equalInAnyCase(address.substr(0, 8), "https://");
}

std::string escapedAddress(std::string_view address) {
    constexpr std::string_view unsafe = "\"<>\\^`{|}";
    std::string result;
    for (std::size_t i = 0; i < address.size(); ++i) {
        const auto byte = static_cast<unsigned char>(address[i]);
        const bool isEscape =
            byte == '%' && i + 2 < address.size() && isHexDigit(address[i + 1]) && isHexDigit(address[i + 2]);
        if (byte <= 0x20 || byte >= 0x7F || unsafe.find(address[i]) != unsafe.npos ||
            (byte == '%' && !isEscape)) {
            result += '%';
            appendHex(result, byte, HexCase::upper);
        } else {
            result += address[i];
        }
    }
    return result;
}

std::string serverOf(std::string_view address) {
    const ParsedAddress parts = parsed(address);
    std::string server;
    if (!parts) {
        return server;
    }
    for (const auto& [part, before] : {std::pair(CURLUPART_SCHEME, ""), std::pair(CURLUPART_HOST, "://"),
                                       std::pair(CURLUPART_PORT, ":")}) {
        char* text = nullptr;
        const CURLUcode code = curl_url_get(parts.get(), part, &text, CURLU_NO_DEFAULT_PORT | CURLU_PUNYCODE);
        const Owner<char, curl_free> owner(text);
        if (code == CURLUE_OK) {
            server += std::string(before) + text;
        } else if (code != CURLUE_NO_PORT) {
            return {};
        }
    }
    std::transform(server.begin(), server.end(), server.begin(),
                   [](char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c; });
    return server;
}

bool isBesideOrBelow(std::string_view document, std::string_view address) {
    const std::string server = serverOf(document);
    if (server.empty() || serverOf(address) != server) {
        return false;
    }
    const ParsedAddress from = parsed(document), to = parsed(address);
    const std::string folder = partOf(from, CURLUPART_PATH), path = partOf(to, CURLUPART_PATH);
    const std::size_t length = folder.rfind('/') + 1;
    return partOf(from, CURLUPART_USER) == partOf(to, CURLUPART_USER) &&
           partOf(from, CURLUPART_PASSWORD) == partOf(to, CURLUPART_PASSWORD) &&
           path.compare(0, length, folder, 0, length) == 0 && !mayGoUp(path.substr(length));
}

std::string_view httpAgentName() {
    return "QuillMark (" QUILLMARK_VERSION ")";
}

std::string_view HttpHead::header(std::string_view name) const {
    const auto found = std::find_if(headers.begin(), headers.end(),
                                    [&](const HttpHeader& h) { return equalInAnyCase(h.name, name); });
    return found == headers.end() ? std::string_view() : std::string_view(found->value);
}

std::string_view HttpHead::contentType() const {
    const std::string_view value = header("Content-Type");
    return trimmed(value.substr(0, value.find(';')));
}

struct HttpDownload::State {
    HttpRequest request;
    HttpHead head;
    bool answered = false;  // the final reply has come, and its head is complete
    bool finished = false;
    std::optional<HttpFailure> failure;

    std::string received;  // bytes of the body; read() has already returned those before `next`
    std::size_t next = 0;
    std::int64_t bodyBytes = 0;
    std::size_t headBytes = 0;
    std::string server;  // the server of the first request
    Clock::time_point start = Clock::now();

    std::array<char, CURL_ERROR_SIZE> errorText{};
    Owner<curl_slist, curl_slist_free_all> headerLines;
    Owner<CURL, curl_easy_cleanup> transfer;
    Owner<CURLM, curl_multi_cleanup> multi;

    explicit State(const HttpRequest& wanted) : request(wanted) {}
    ~State() { stop(); }

    void open();
    bool addHeader(const std::string& line);
    template <typename Condition>
    void drive(Condition isEnough);
    void fail(HttpFailure::Kind kind, std::string text);
    void finish(CURLcode code);
    void stop();
    std::int64_t bytesMoved() const;
    bool isConnected() const;
    static int beforeRequest(void* self, char*, char*, int, int);
    static std::size_t takeHeader(char* data, std::size_t one, std::size_t length, void* self);
    static std::size_t takeBody(char* data, std::size_t one, std::size_t length, void* self);
};

bool HttpDownload::State::addHeader(const std::string& line) {
    curl_slist* longer = curl_slist_append(headerLines.get(), line.c_str());
    if (longer) {
        (void)headerLines.release();
        headerLines.reset(longer);
    }
    return longer != nullptr;
}

void HttpDownload::State::open() {
    const CryptoErrorScope errors;
    if (!isWebAddress(request.address)) {
        return fail(HttpFailure::Kind::address, "not an http or https address");
    }
    if (const std::string text = obstacle(); !text.empty()) {
        return fail(HttpFailure::Kind::unavailable, text);
    }
    transfer.reset(curl_easy_init());
    multi.reset(curl_multi_init());
    // "Expect:" tells curl not to send this header. With it, curl would wait for a "100 Continue" that many
    // servers never send.
    bool good = transfer && multi && addHeader("Expect:");
    bool namesType = false;
    for (const HttpHeader& header : request.headers) {
        if (!isSendable(header)) {
            return fail(HttpFailure::Kind::address, "a header that cannot be sent");
        }
        namesType = namesType || equalInAnyCase(header.name, "Content-Type");
        // curl sends "name;" as a header without a value. It wouldn't send "name:" at all.
        good =
            good && addHeader(header.value.empty() ? header.name + ";" : header.name + ": " + header.value);
    }
    // Without this line, curl would choose a "Content-Type" itself.
    good = good && (namesType || addHeader("Content-Type:"));
    if (!good) {
        return fail(HttpFailure::Kind::unavailable, "curl cannot be set up");
    }

    const auto set = [&](CURLoption option, auto value) {
        good = curl_easy_setopt(transfer.get(), option, value) == CURLE_OK && good;
    };
    set(CURLOPT_URL, escapedAddress(request.address).c_str());
    set(CURLOPT_PROTOCOLS_STR, "http,https");
    set(CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
    set(CURLOPT_FOLLOWLOCATION, 1L);
    set(CURLOPT_MAXREDIRS, 5L);
    set(CURLOPT_POSTREDIR, long{CURL_REDIR_POST_ALL});
    set(CURLOPT_HTTP_VERSION, long{CURL_HTTP_VERSION_1_1});
    set(CURLOPT_HTTP_CONTENT_DECODING, 0L);
    set(CURLOPT_SUPPRESS_CONNECT_HEADERS, 1L);
    set(CURLOPT_HTTPHEADER, headerLines.get());
    set(CURLOPT_USERAGENT, httpAgentName().data());
    if (request.method == HttpMethod::post) {
        set(CURLOPT_POST, 1L);
        set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(request.body.size()));
        set(CURLOPT_POSTFIELDS, request.body.c_str());
    }
    if (const char* roots = std::getenv("SSL_CERT_FILE"); roots && *roots) {
        set(CURLOPT_CAINFO, roots);
        set(CURLOPT_CAPATH, static_cast<const char*>(nullptr));  // leaves out the system's folder of roots
    }
    set(CURLOPT_NOSIGNAL, 1L);
    set(CURLOPT_QUICK_EXIT, 1L);  // a name server that never answers must not delay the end of the program
    const std::int64_t connect = request.limits.connect.count();
    set(CURLOPT_CONNECTTIMEOUT_MS,
        connect > 0 ? static_cast<long>(std::min<std::int64_t>(connect, INT_MAX)) : long{INT_MAX});
    set(CURLOPT_ERRORBUFFER, errorText.data());
    if (request.staysWithServer || !request.folder.empty()) {
        set(CURLOPT_PREREQFUNCTION, &State::beforeRequest);
        set(CURLOPT_PREREQDATA, static_cast<void*>(this));
    }
    set(CURLOPT_HEADERFUNCTION, &State::takeHeader);
    set(CURLOPT_HEADERDATA, static_cast<void*>(this));
    set(CURLOPT_WRITEFUNCTION, &State::takeBody);
    set(CURLOPT_WRITEDATA, static_cast<void*>(this));
    if (!good || curl_multi_add_handle(multi.get(), transfer.get()) != CURLM_OK) {
        return fail(HttpFailure::Kind::unavailable, "curl cannot be set up");
    }
    drive([this] { return answered; });
}

// curl calls this function before it sends a request, when the connection is there. Every redirect is a new
// request.
int HttpDownload::State::beforeRequest(void* self, char*, char*, int, int) {
    State& state = *static_cast<State*>(self);
    const char* address = nullptr;
    curl_easy_getinfo(state.transfer.get(), CURLINFO_EFFECTIVE_URL, &address);
    const std::string server = address ? serverOf(address) : std::string();
    if (state.server.empty()) {
        state.server = server;
    }
    if (server.empty() || (state.request.staysWithServer && server != state.server)) {
        state.fail(HttpFailure::Kind::address, "a redirect to another server");
        return CURL_PREREQFUNC_ABORT;
    }
    const std::string& folder = state.request.folder;
    if (!folder.empty() && !isBesideOrBelow(folder, address) &&
        !(equalInAnyCase(folder.substr(0, 5), "http:") &&
          isBesideOrBelow("https" + folder.substr(4), address))) {
        state.fail(HttpFailure::Kind::address, "a redirect out of the folder");
        return CURL_PREREQFUNC_ABORT;
    }
    return CURL_PREREQFUNC_OK;
}

std::size_t HttpDownload::State::takeHeader(char* data, std::size_t, std::size_t length, void* self) {
    State& state = *static_cast<State*>(self);
    state.headBytes += length;
    if (state.headBytes > largestHead) {
        return 0;
    }
    if (state.answered) {  // headers that follow the body aren't needed
        return length;
    }
    const std::string_view line = trimmed({data, length});
    if (line.starts_with("HTTP/")) {  // a new reply, also after a redirect or a "100 Continue"
        state.head = {};
    } else if (const std::size_t colon = line.find(':'); colon != line.npos) {
        state.head.headers.push_back(
            {std::string(trimmed(line.substr(0, colon))), std::string(trimmed(line.substr(colon + 1)))});
    } else if (line.empty()) {
        long status = 0;
        curl_easy_getinfo(state.transfer.get(), CURLINFO_RESPONSE_CODE, &status);
        const bool isRedirect = status >= 300 && status < 400 && !state.head.header("Location").empty();
        if (status >= 200 && !isRedirect) {
            state.head.status = static_cast<int>(status);
            long redirects = 0;
            const char* address = nullptr;
            curl_easy_getinfo(state.transfer.get(), CURLINFO_REDIRECT_COUNT, &redirects);
            curl_easy_getinfo(state.transfer.get(), CURLINFO_EFFECTIVE_URL, &address);
            state.head.address = redirects > 0 && address ? address : "";
            state.answered = true;
        }
    }
    return length;
}

std::size_t HttpDownload::State::takeBody(char* data, std::size_t, std::size_t length, void* self) {
    State& state = *static_cast<State*>(self);
    const std::int64_t limit = state.request.limits.bodyBytes;
    const std::int64_t room = limit > 0 ? limit - state.bodyBytes : INT64_MAX;
    const std::size_t taken = static_cast<std::size_t>(std::min(room, static_cast<std::int64_t>(length)));
    state.received.append(data, taken);
    state.bodyBytes += static_cast<std::int64_t>(taken);
    if (taken < length) {
        state.fail(HttpFailure::Kind::tooLarge, "more than " + std::to_string(limit) + " bytes");
    }
    return taken;  // less than `length` ends the transfer
}

std::int64_t HttpDownload::State::bytesMoved() const {
    curl_off_t sent = 0;
    curl_easy_getinfo(transfer.get(), CURLINFO_SIZE_UPLOAD_T, &sent);
    return sent + bodyBytes + static_cast<std::int64_t>(headBytes);
}

// Whether a server took the connection. After a redirect, this is also true when only the first server did.
bool HttpDownload::State::isConnected() const {
    double connected = 0;
    curl_easy_getinfo(transfer.get(), CURLINFO_PRETRANSFER_TIME, &connected);
    return connected > 0;
}

// Moves the transfer on until the condition holds, the transfer ends or a limit is reached.
template <typename Condition>
void HttpDownload::State::drive(Condition isEnough) {
    const CryptoErrorScope errors;
    const WithoutPipeSignal guard;
    std::int64_t moved = bytesMoved();
    Clock::time_point lastMove = Clock::now();
    while (!finished && !isEnough()) {
        int running = 0;
        if (curl_multi_perform(multi.get(), &running) != CURLM_OK) {
            fail(HttpFailure::Kind::connection, "curl failed");
            break;
        }
        int left = 0;
        while (const CURLMsg* message = curl_multi_info_read(multi.get(), &left)) {
            if (message->msg == CURLMSG_DONE) {
                finish(message->data.result);
            }
        }
        if (finished) {
            break;
        }
        const Clock::time_point now = Clock::now();
        if (const std::int64_t total = bytesMoved(); total != moved) {
            moved = total;
            lastMove = now;
        }
        milliseconds wait{1000};
        for (const auto& [limit, since] :
             {std::pair(request.limits.idle, lastMove), std::pair(request.limits.whole, start)}) {
            if (limit.count() > 0) {
                wait = std::min(wait, std::chrono::ceil<milliseconds>(since + limit - now));
            }
        }
        if (wait.count() <= 0) {
            fail(isConnected() ? HttpFailure::Kind::timeLimit : HttpFailure::Kind::connection,
                 "the time limit was reached");
            break;
        }
        // The time limits are checked before isEnough(), so that they also stop a reply whose bytes keep
        // coming.
        if (isEnough()) {
            break;
        }
        curl_multi_poll(multi.get(), nullptr, 0, static_cast<int>(wait.count()), nullptr);
    }
    if (finished) {
        stop();
    }
}

void HttpDownload::State::fail(HttpFailure::Kind kind, std::string text) {
    if (!failure) {  // the first failure is the cause of the others
        failure = HttpFailure{kind, std::move(text)};
    }
    finished = true;
}

void HttpDownload::State::finish(CURLcode code) {
    finished = true;
    if (code == CURLE_OK) {
        if (!answered) {
            fail(HttpFailure::Kind::noHttp, "no HTTP answer");
        }
        return;
    }
    using Kind = HttpFailure::Kind;
    long status = 0;
    curl_easy_getinfo(transfer.get(), CURLINFO_RESPONSE_CODE, &status);
    Kind kind = answered ? Kind::cutOff : isConnected() ? Kind::noHttp : Kind::connection;
    switch (code) {
        case CURLE_URL_MALFORMAT:
        case CURLE_TOO_MANY_REDIRECTS:
            kind = Kind::address;
            break;
        case CURLE_UNSUPPORTED_PROTOCOL:
            // curl gives this code for an answer without a status line, and for an address that isn't http or
            // https. Only in the first case is there a connection, but no status.
            kind = isConnected() && status == 0 ? Kind::noHttp : Kind::address;
            break;
        case CURLE_OPERATION_TIMEDOUT:
            kind = isConnected() ? Kind::timeLimit : Kind::connection;
            break;
        case CURLE_PEER_FAILED_VERIFICATION:
        case CURLE_SSL_CACERT_BADFILE:
            kind = Kind::certificate;
            break;
        case CURLE_COULDNT_RESOLVE_HOST:
        case CURLE_COULDNT_RESOLVE_PROXY:
        case CURLE_COULDNT_CONNECT:
        case CURLE_SSL_CONNECT_ERROR:
            kind = Kind::connection;
            break;
        default:
            break;
    }
    fail(kind, errorText[0] ? errorText.data() : curl_easy_strerror(code));
}

// Closes the connection. Closing a TLS connection also writes to the connection, so the guard is needed here,
// too.
void HttpDownload::State::stop() {
    const CryptoErrorScope errors;
    const WithoutPipeSignal guard;
    if (multi && transfer) {
        curl_multi_remove_handle(multi.get(), transfer.get());
    }
    transfer.reset();
    multi.reset();
}

HttpDownload::HttpDownload(const HttpRequest& request) : state_(std::make_unique<State>(request)) {
    state_->open();
}

HttpDownload::~HttpDownload() = default;

const HttpHead& HttpDownload::head() const {
    return state_->head;
}

const std::optional<HttpFailure>& HttpDownload::failure() const {
    return state_->failure;
}

std::size_t HttpDownload::read(std::span<char> buffer) {
    State& state = *state_;
    if (state.next == state.received.size()) {
        state.received.clear();
        state.next = 0;
        if (!state.finished && !buffer.empty()) {
            state.drive([&state] { return !state.received.empty(); });
        }
    }
    const std::size_t length = std::min(buffer.size(), state.received.size() - state.next);
    std::copy_n(state.received.data() + state.next, length, buffer.data());
    state.next += length;
    return length;
}

HttpReply fetchHttp(const HttpRequest& request) {
    HttpDownload download(request);
    HttpReply reply;
    std::array<char, 65536> piece;
    while (const std::size_t length = download.read(piece)) {
        reply.body.append(piece.data(), length);
    }
    reply.head = download.head();
    reply.failure = download.failure();
    if (reply.failure) {
        reply.body.clear();  // half an answer must not look like a whole one
    }
    return reply;
}

}  // namespace quillmark
