/*
 * Answers http requests over plain sockets, with one thread that accepts and one thread for each
 * connection. A connection carries one request: serve() receives it, records it, asks the handler
 * and sends the reply, then closes. Waiting goes through poll() together with stop_, so the
 * destructor can end all threads even when a client does nothing. The mutex guards only the
 * recorded requests.
 */
#include "support/localHttpServer.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <unistd.h>

#include <array>
#include <cstdlib>
#include <cstring>
#include <stdexcept>

namespace {

using std::chrono::milliseconds;

std::string withoutProxy() {
    for (const char* name : {"no_proxy", "NO_PROXY"}) {
        if (const char* value = std::getenv(name); value && *value) {
            return std::string(value) + ",127.0.0.1,localhost";
        }
    }
    return "127.0.0.1,localhost";
}

std::string chunk(const std::string& bytes) {
    // 16 hexadecimal digits, the line end and the NUL need 19 characters. A chunk of 50000 bytes
    // starts with "c350". An empty one would mean the end of the body, so answer() passes no empty
    // piece.
    std::array<char, 20> length;
    std::snprintf(length.data(), length.size(), "%zx\r\n", bytes.size());
    return length.data() + bytes + "\r\n";
}

}  // namespace

std::string LocalHttpServer::Request::header(const std::string& name) const {
    // When a header occurs more than once, the first one counts.
    for (const auto& [key, value] : headers) {
        if (strcasecmp(key.c_str(), name.c_str()) == 0) {
            return value;
        }
    }
    return {};
}

LocalHttpServer::LocalHttpServer(Handler handler)
    : handler_(std::move(handler)), noProxy_("no_proxy", withoutProxy()) {
    listener_ = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    stop_ = eventfd(0, EFD_CLOEXEC);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t length = sizeof address;
    // The port in the address is still 0, so the system chooses a free one, and getsockname()
    // tells which.
    if (bind(listener_, reinterpret_cast<sockaddr*>(&address), length) != 0 || listen(listener_, 16) != 0 ||
        getsockname(listener_, reinterpret_cast<sockaddr*>(&address), &length) != 0) {
        throw std::runtime_error("LocalHttpServer cannot listen");
    }
    port_ = ntohs(address.sin_port);
    // Started last, because the thread uses the sockets at once.
    acceptor_ = std::thread(&LocalHttpServer::accept, this);
}

LocalHttpServer::~LocalHttpServer() {
    // Nobody reads the eventfd, so it stays readable and wakes every thread, not just one.
    eventfd_write(stop_, 1);
    // Only this thread adds to connections_, so the list can be walked without a lock once it has
    // ended.
    acceptor_.join();
    for (std::thread& connection : connections_) {
        connection.join();
    }
    close(listener_);
    close(stop_);
}

std::string LocalHttpServer::address(const std::string& target) const {
    return "http://127.0.0.1:" + std::to_string(port_) + target;
}

std::vector<LocalHttpServer::Request> LocalHttpServer::requests() const {
    const std::lock_guard lock(mutex_);
    return requests_;
}

void LocalHttpServer::accept() {
    while (waitFor(listener_, POLLIN, milliseconds(-1))) {
        const int connection = accept4(listener_, nullptr, nullptr, SOCK_CLOEXEC);
        if (connection >= 0) {
            // Finished threads stay in the list until the destructor joins them.
            connections_.emplace_back(&LocalHttpServer::serve, this, connection);
        }
    }
}

void LocalHttpServer::serve(int connection) {
    if (const std::optional<Request> request = receive(connection)) {
        {
            // The request is recorded before the handler runs, so requests() contains it by then.
            // The lock ends first, so that the handler may call requests() itself.
            const std::lock_guard lock(mutex_);
            requests_.push_back(*request);
        }
        const Reply reply = handler_(*request);
        answer(connection, reply);
        if (reply.keepOpen) {
            // A socket also becomes readable when the client closes it.
            waitFor(connection, POLLIN, milliseconds(-1));
        }
    }
    close(connection);
}

// Waits until one of the events happens. Returns false when the server ends or the time passes first.
bool LocalHttpServer::waitFor(int connection, short events, milliseconds limit) const {
    // A negative limit means no limit. If the server ends at the same moment as the event happens,
    // the result is false.
    std::array<pollfd, 2> polled = {{{connection, events, 0}, {stop_, POLLIN, 0}}};
    return poll(polled.data(), polled.size(), static_cast<int>(limit.count())) > 0 && !polled[1].revents;
}

std::optional<LocalHttpServer::Request> LocalHttpServer::receive(int connection) const {
    std::string text;
    // Appends whatever has arrived, which may be any part of the request. Returns false when the
    // client has closed, on an error and when the server ends.
    const auto more = [&] {
        std::array<char, 65536> piece;
        if (!waitFor(connection, POLLIN, milliseconds(-1))) {
            return false;
        }
        const ssize_t length = recv(connection, piece.data(), piece.size(), 0);
        text.append(piece.data(), length > 0 ? static_cast<std::size_t>(length) : 0);
        return length > 0;
    };
    std::size_t end;
    while ((end = text.find("\r\n\r\n")) == std::string::npos) {
        if (!more()) {
            return std::nullopt;
        }
    }
    Request request;
    std::size_t line = text.find("\r\n");
    const std::size_t blank = text.find(' ');
    request.method = text.substr(0, blank);
    // In "GET /a HTTP/1.1" the blanks are at 3 and 6, so the target is the 2 characters from 4.
    request.target = text.substr(blank + 1, text.find(' ', blank + 1) - blank - 1);
    // `line` is the line break in front of a header. With "GET /a HTTP/1.1" and the header "Host:
    // x" it goes from 15 to 24, which is `end`. Without headers it equals `end` from the start.
    while (line < end) {
        const std::size_t next = text.find("\r\n", line + 2);
        const std::string header = text.substr(line + 2, next - line - 2);
        const std::size_t colon = header.find(':');
        const std::size_t value = header.find_first_not_of(' ', colon + 1);
        request.headers.emplace_back(header.substr(0, colon),
                                     value == std::string::npos ? "" : header.substr(value));
        line = next;
    }
    text.erase(0, end + 4);
    // Without this header the length is 0, and the body is just what arrived together with the
    // headers.
    const std::size_t length = std::strtoull(request.header("Content-Length").c_str(), nullptr, 10);
    while (text.size() < length) {
        if (text.size() > largestBody_ || !more()) {
            return std::nullopt;
        }
    }
    request.body = text;
    return request;
}

bool LocalHttpServer::send(int connection, const std::string& bytes) const {
    std::size_t sent = 0;
    // A send may take only part of the bytes, so the loop goes on from there. It must not block,
    // because stop_ can only interrupt waitFor(), and a client that has left must not end the test
    // with SIGPIPE.
    while (sent < bytes.size() && waitFor(connection, POLLOUT, milliseconds(-1))) {
        const ssize_t length =
            ::send(connection, bytes.data() + sent, bytes.size() - sent, MSG_NOSIGNAL | MSG_DONTWAIT);
        if (length <= 0) {
            return false;
        }
        sent += static_cast<std::size_t>(length);
    }
    return sent == bytes.size();
}

void LocalHttpServer::answer(int connection, const Reply& reply) const {
    // `silent` comes before `raw`, and `raw` before everything else in the reply.
    if (reply.silent) {
        waitFor(connection, POLLIN, milliseconds(-1));
        return;
    }
    if (!reply.raw.empty()) {
        send(connection, reply.raw);
        return;
    }
    std::string head = "HTTP/1.1 " + std::to_string(reply.status) + " Reply\r\nConnection: close\r\n";
    for (const auto& [name, value] : reply.headers) {
        head += name + ": " + value + "\r\n";
    }
    // The length is that of the whole body even if closeAfter cuts it: of 10 bytes with closeAfter
    // 4, the client is promised 10 and gets 4.
    head += reply.chunked ? "Transfer-Encoding: chunked\r\n\r\n"
                          : "Content-Length: " + std::to_string(reply.body.size()) + "\r\n\r\n";
    if (!send(connection, head)) {
        return;
    }
    const std::string body = reply.body.substr(0, reply.closeAfter.value_or(std::string::npos));
    const bool isSlow = reply.perByte.count() > 0;
    const std::size_t step = isSlow ? 1 : 50000;
    for (std::size_t position = 0; position < body.size(); position += step) {
        // Waiting for stop_ alone serves as the pause before each byte; it times out unless the
        // server ends.
        std::array<pollfd, 1> stopped = {{{stop_, POLLIN, 0}}};
        if (isSlow && poll(stopped.data(), 1, static_cast<int>(reply.perByte.count())) > 0) {
            return;
        }
        const std::string piece = body.substr(position, step);
        if (!send(connection, reply.chunked ? chunk(piece) : piece)) {
            return;
        }
    }
    // A body that was cut short gets no final chunk, so the client can tell that it is incomplete.
    if (reply.chunked && !reply.closeAfter) {
        send(connection, "0\r\n\r\n");
    }
}
