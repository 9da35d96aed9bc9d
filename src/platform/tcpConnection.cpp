/*
 * Resolves a host, connects to the first of its addresses that accepts, and moves bytes over a
 * nonblocking socket. Limits become points in time, and waiting on the socket goes through
 * waitFor(), which compares the clock with such a point. The end for the whole connection is fixed
 * in the constructor and caps the limits for connecting and idling.
 */
#include "platform/tcpConnection.h"

#include <netdb.h>
#include <poll.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <future>
#include <memory>
#include <thread>

namespace quillmark {

namespace {

using std::chrono::milliseconds;
using Clock = std::chrono::steady_clock;

// Zero or less means no limit. As max() is later than any real end, std::min() lets the other
// limit win.
Clock::time_point endOf(milliseconds limit) {
    return limit.count() > 0 ? Clock::now() + limit : Clock::time_point::max();
}

std::vector<SocketAddress> lookUp(const std::string& host, std::uint16_t port) {
    addrinfo hints{};
    hints.ai_socktype = SOCK_STREAM;
    hints.ai_flags = AI_ADDRCONFIG | AI_NUMERICSERV;
    addrinfo* found = nullptr;
    std::vector<SocketAddress> addresses;
    if (host.empty() || getaddrinfo(host.c_str(), std::to_string(port).c_str(), &hints, &found) != 0) {
        return addresses;
    }
    for (const addrinfo* entry = found; entry; entry = entry->ai_next) {
        SocketAddress& address = addresses.emplace_back();
        std::memcpy(&address.address, entry->ai_addr, entry->ai_addrlen);
        address.length = entry->ai_addrlen;
    }
    freeaddrinfo(found);
    return addresses;
}

}  // namespace

// Looks up the host in another thread, because getaddrinfo() has no time limit of its own. When the lookup
// takes too long, this function returns without waiting for the thread. The thread ends when getaddrinfo()
// gives up.
std::vector<SocketAddress> resolveHost(const std::string& host, std::uint16_t port, milliseconds limit) {
    // The task owns copies of the host and port, as the thread may outlive the caller's strings.
    // The future of a packaged_task doesn't block in its destructor, which lets the early return
    // work.
    std::packaged_task<std::vector<SocketAddress>()> task([host, port] { return lookUp(host, port); });
    std::future<std::vector<SocketAddress>> result = task.get_future();
    std::thread(std::move(task)).detach();
    if (limit.count() > 0 && result.wait_for(limit) != std::future_status::ready) {
        return {};
    }
    return result.get();
}

TcpConnection::TcpConnection(const std::vector<SocketAddress>& addresses, const TcpLimits& limits)
    : limits_(limits), end_(endOf(limits.whole)) {
    const Clock::time_point connected = std::min(end_, endOf(limits.connect));
    for (std::size_t i = 0; i < addresses.size() && !isOpen(); ++i) {
        // The time is divided among the addresses: an address that never answers must leave time for the
        // next.
        const auto left = static_cast<long>(addresses.size() - i);
        const auto now = Clock::now();
        // With 9 s for three addresses, the first gets 3 s. If it uses them up, the second gets 6
        // / 2 = 3 s; if it is refused at once, the second gets about 9 / 2 = 4.5 s.
        connect(addresses[i],
                connected == Clock::time_point::max() ? connected : now + (connected - now) / left);
    }
}

TcpConnection::~TcpConnection() {
    if (isOpen()) {
        close(socket_);
    }
}

bool TcpConnection::connect(const SocketAddress& address, Clock::time_point until) {
    socket_ = socket(address.address.ss_family, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
    if (!isOpen()) {
        return false;
    }
    int error = 0;
    socklen_t length = sizeof error;
    if (::connect(socket_, reinterpret_cast<const sockaddr*>(&address.address), address.length) != 0) {
        error = errno;
        // A nonblocking connect usually goes on in the background. Once the socket is ready,
        // SO_ERROR tells the outcome and overwrites `error`, with 0 for success.
        if (error == EINPROGRESS &&
            (!waitFor(POLLOUT, until) || getsockopt(socket_, SOL_SOCKET, SO_ERROR, &error, &length) != 0)) {
            error = ETIMEDOUT;
        }
    }
    if (error != 0) {
        close(socket_);
        socket_ = -1;
    }
    return isOpen();
}

bool TcpConnection::waitFor(short events, Clock::time_point until) const {
    while (true) {
        int wait = -1;
        if (until != Clock::time_point::max()) {
            // Rounded up, as 0.4 ms would otherwise become 0 and end the wait too early.
            const auto left = std::chrono::ceil<milliseconds>(until - Clock::now()).count();
            if (left <= 0) {
                return false;
            }
            wait = static_cast<int>(std::min<std::int64_t>(left, 1 << 30));
        }
        pollfd polled{socket_, events, 0};
        const int ready = poll(&polled, 1, wait);
        if (ready > 0) {
            return true;
        }
        if (ready < 0 && errno != EINTR) {
            return false;
        }
    }
}

Clock::time_point TcpConnection::idleEnd() const {
    return std::min(end_, endOf(limits_.idle));
}

bool TcpConnection::send(std::string_view bytes) {
    // The idle limit starts anew for each part, so a slow receiver is tolerated while it keeps
    // taking bytes.
    while (!bytes.empty() && waitFor(POLLOUT, idleEnd())) {
        // Without MSG_NOSIGNAL, sending after the peer has closed the connection could raise
        // SIGPIPE, which by default ends the program.
        const ssize_t sent = ::send(socket_, bytes.data(), bytes.size(), MSG_NOSIGNAL);
        if (sent > 0) {
            bytes.remove_prefix(static_cast<std::size_t>(sent));
        } else if (errno != EAGAIN && errno != EINTR) {
            break;
        }
    }
    return bytes.empty();
}

// Returns 0 alike for the end of the stream, a failure and a timeout. The end of the wait is set
// once, so that wake-ups without data don't prolong it.
std::size_t TcpConnection::receive(std::span<char> buffer) {
    const Clock::time_point until = idleEnd();
    while (waitFor(POLLIN, until)) {
        const ssize_t length = recv(socket_, buffer.data(), buffer.size(), 0);
        if (length >= 0 || (errno != EAGAIN && errno != EINTR)) {
            return length > 0 ? static_cast<std::size_t>(length) : 0;
        }
    }
    return 0;
}

}  // namespace quillmark
