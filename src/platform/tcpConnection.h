#pragma once

#include <sys/socket.h>

#include <chrono>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/export.h"

// A small TCP client with a time limit for every step, for the project's own sources; not installed.
namespace quillmark {

struct SocketAddress {
    sockaddr_storage address{};
    socklen_t length = 0;
};

// Returns the IPv4 and IPv6 addresses of the host in the order in which to try them. The result is empty when
// the host is unknown or when the lookup takes longer than the limit. A limit of zero means no limit.
QUILLMARK_PLATFORM_EXPORT std::vector<SocketAddress> resolveHost(const std::string& host, std::uint16_t port,
                                                                 std::chrono::milliseconds limit);

// A limit of zero means no limit.
struct TcpLimits {
    std::chrono::milliseconds connect{30000};  // for all addresses together
    std::chrono::milliseconds idle{30000};     // the longest time without a byte
    std::chrono::milliseconds whole{60000};    // from the constructor on
};

class QUILLMARK_PLATFORM_EXPORT TcpConnection {
public:
    // Connects to the first address that accepts the connection. When none does, isOpen() is false.
    TcpConnection(const std::vector<SocketAddress>& addresses, const TcpLimits& limits);
    ~TcpConnection();
    TcpConnection(const TcpConnection&) = delete;
    TcpConnection& operator=(const TcpConnection&) = delete;

    bool isOpen() const { return socket_ >= 0; }

    // Returns false when not everything could be sent.
    bool send(std::string_view bytes);

    // Waits for at least one byte, and returns the number of bytes. Returns 0 when the other side has closed
    // the connection, something failed, or a limit was reached.
    std::size_t receive(std::span<char> buffer);

private:
    using Clock = std::chrono::steady_clock;

    bool connect(const SocketAddress& address, Clock::time_point until);
    bool waitFor(short events, Clock::time_point until) const;
    Clock::time_point idleEnd() const;

    TcpLimits limits_;
    Clock::time_point end_;
    int socket_ = -1;
};

}  // namespace quillmark
