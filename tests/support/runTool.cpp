/*
 * Starts programs with posix_spawnp and either talks to them through pipes until they end or keeps
 * them running in the background. runTool() feeds the input and collects both outputs in one poll
 * loop, so that neither side waits for the other forever. BackgroundTool discards the streams and
 * tries the port until it answers. start() serves both and returns -1 on failure. A started
 * process must be collected with waitpid(), or it stays behind as a zombie.
 */
#include "support/runTool.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <netinet/in.h>
#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <stdexcept>
#include <thread>

namespace {

using Clock = std::chrono::steady_clock;

// Owns both ends. -1 marks a closed end, so closing one early and again in the destructor does no
// harm.
struct Pipe {
    int read = -1;
    int write = -1;
    Pipe() {
        int ends[2];
        // O_CLOEXEC keeps these descriptors out of started programs. A program that inherited the
        // write end of its own input would never see that input end.
        if (pipe2(ends, O_CLOEXEC) != 0) {
            throw std::runtime_error("pipe2");
        }
        read = ends[0];
        write = ends[1];
    }
    ~Pipe() {
        closeEnd(read);
        closeEnd(write);
    }
    static void closeEnd(int& end) {
        if (end >= 0) {
            close(end);
            end = -1;
        }
    }
};

int start(const std::vector<std::string>& arguments, posix_spawn_file_actions_t& actions) {
    std::vector<char*> pointers;
    for (const std::string& argument : arguments) {
        pointers.push_back(const_cast<char*>(argument.c_str()));
    }
    // The list has to end with a null pointer. The other pointers are borrowed from `arguments`.
    pointers.push_back(nullptr);
    int process = -1;
    const int code = posix_spawnp(&process, pointers[0], &actions, nullptr, pointers.data(), environ);
    // The caller's actions are used up here, whether the start worked or not.
    posix_spawn_file_actions_destroy(&actions);
    return code == 0 ? process : -1;
}

// Appends the bytes that have arrived; false at the end.
bool drain(int descriptor, std::string& text) {
    std::array<char, 65536> piece;
    const ssize_t length = read(descriptor, piece.data(), piece.size());
    if (length > 0) {
        text.append(piece.data(), static_cast<std::size_t>(length));
    }
    // An interrupted read isn't the end, so the caller just polls again. Length 0 and other errors
    // count as the end.
    return length > 0 || (length < 0 && errno == EINTR);
}

bool accepts(int port) {
    const int connection = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(static_cast<std::uint16_t>(port));
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    const bool connected = connect(connection, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0;
    close(connection);
    return connected;
}

}  // namespace

ToolResult runTool(const std::vector<std::string>& arguments, const std::string& input,
                   std::chrono::seconds limit) {
    signal(SIGPIPE, SIG_IGN);  // a program need not read all of its input
    Pipe in, out, errors;
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_adddup2(&actions, in.read, 0);
    posix_spawn_file_actions_adddup2(&actions, out.write, 1);
    posix_spawn_file_actions_adddup2(&actions, errors.write, 2);
    ToolResult result;
    const int process = start(arguments, actions);
    if (process < 0) {
        result.errors = "cannot start " + arguments[0];
        return result;
    }
    // The program has its own copies now. If this process kept the write ends open, reading would
    // never reach the end of the output.
    Pipe::closeEnd(in.read);
    Pipe::closeEnd(out.write);
    Pipe::closeEnd(errors.write);
    // A blocking write of a large input could hang while the program itself waits for someone to
    // read its output.
    fcntl(in.write, F_SETFL, O_NONBLOCK);

    const auto deadline = Clock::now() + limit;
    std::size_t sent = 0;
    bool inTime = true;
    while (out.read >= 0 || errors.read >= 0) {
        // Closing the pipe tells the program that its input is over. With an empty input this
        // happens in the first round.
        if (sent == input.size()) {
            Pipe::closeEnd(in.write);
        }
        // poll() skips negative descriptors, so closed ends can stay in the list.
        std::array<pollfd, 3> polled = {
            {{out.read, POLLIN, 0}, {errors.read, POLLIN, 0}, {in.write, POLLOUT, 0}}};
        const auto left = std::chrono::duration_cast<std::chrono::milliseconds>(deadline - Clock::now());
        if (left.count() <= 0) {
            inTime = false;
            kill(process, SIGKILL);
            break;
        }
        poll(polled.data(), polled.size(), static_cast<int>(left.count()));
        if (polled[0].revents && !drain(out.read, result.output)) {
            Pipe::closeEnd(out.read);
        }
        if (polled[1].revents && !drain(errors.read, result.errors)) {
            Pipe::closeEnd(errors.read);
        }
        if (polled[2].revents) {
            const ssize_t written = write(in.write, input.data() + sent, input.size() - sent);
            // A full pipe (EAGAIN) is tried again later. After any other error, such as a program
            // that closed its input, the rest counts as sent.
            sent = written >= 0      ? sent + static_cast<std::size_t>(written)
                   : errno == EAGAIN ? sent
                                     : input.size();
        }
    }
    int status = 0;
    waitpid(process, &status, 0);
    // A program killed at the deadline or ended by a signal has no exit code of its own.
    result.exitCode = inTime && WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    return result;
}

BackgroundTool::BackgroundTool(const std::vector<std::string>& arguments, int port,
                               std::chrono::seconds limit) {
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    for (int stream = 0; stream < 3; ++stream) {
        posix_spawn_file_actions_addopen(&actions, stream, "/dev/null", O_RDWR, 0);
    }
    process_ = start(arguments, actions);
    const auto deadline = Clock::now() + limit;
    while (process_ >= 0 && port != 0 && !accepts(port)) {
        if (waitpid(process_, nullptr, WNOHANG) == process_) {
            // waitpid() has already collected the process, so its number may go to another one and
            // must not be signalled.
            process_ = -1;
        } else if (Clock::now() > deadline) {
            // The destructor doesn't run when the constructor throws, so the process has to be
            // ended and collected here.
            kill(process_, SIGKILL);
            waitpid(process_, nullptr, 0);
            process_ = -1;
        } else {
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
    }
    if (process_ < 0) {
        throw std::runtime_error(arguments[0] + " did not start");
    }
}

BackgroundTool::~BackgroundTool() {
    kill(process_, SIGTERM);
    waitpid(process_, nullptr, 0);
}

int freePort() {
    const int listener = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t length = sizeof address;
    // The port in `address` is still 0, which lets the system choose a free one; getsockname()
    // then tells which.
    if (bind(listener, reinterpret_cast<sockaddr*>(&address), length) != 0 ||
        getsockname(listener, reinterpret_cast<sockaddr*>(&address), &length) != 0) {
        throw std::runtime_error("no free port");
    }
    close(listener);
    return ntohs(address.sin_port);
}
