#pragma once

#include <signal.h>

#include <cerrno>
#include <ctime>

namespace quillmark {

// Libraries that write to a socket must neither end the process by SIGPIPE nor touch the signal handlers of a
// foreign one. This keeps the signal away from the calling thread and takes back one that came meanwhile.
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
