#pragma once

#include <signal.h>

#include <cerrno>
#include <ctime>

namespace quillmark {

// Protects calls of libraries that write to a socket. A SIGPIPE must not end the process, and the signal
// handlers of a host program must not change. So this object keeps the signal away from the calling thread,
// and removes a SIGPIPE that came meanwhile.
class WithoutPipeSignal {
public:
    WithoutPipeSignal() {
        sigemptyset(&pipe_);
        sigaddset(&pipe_, SIGPIPE);
        sigset_t pending;
        sigpending(&pending);
        wasPending_ = sigismember(&pending, SIGPIPE) == 1;
        pthread_sigmask(SIG_BLOCK, &pipe_, &old_);
    }
    ~WithoutPipeSignal() {
        const timespec now{};
        while (!wasPending_ && sigtimedwait(&pipe_, nullptr, &now) < 0 && errno == EINTR) {
        }
        pthread_sigmask(SIG_SETMASK, &old_, nullptr);
    }
    WithoutPipeSignal(const WithoutPipeSignal&) = delete;
    WithoutPipeSignal& operator=(const WithoutPipeSignal&) = delete;

private:
    sigset_t pipe_, old_;
    bool wasPending_;
};

}  // namespace quillmark
