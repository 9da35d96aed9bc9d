#include "support/hurriedClock.h"

#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <ctime>

namespace {

std::atomic<int> haste = 1;

}  // namespace

HurriedClock::HurriedClock(int times) {
    haste = times;
}
HurriedClock::~HurriedClock() {
    haste = 1;
}

// The libraries call this function, and not clock_gettime() of the C library, because the dynamic linker
// looks for a function in the program first.
extern "C" __attribute__((visibility("default"))) int clock_gettime(clockid_t clock,
                                                                    timespec* time) noexcept {
    const int result = static_cast<int>(syscall(SYS_clock_gettime, clock, time));
    if (result == 0 && clock == CLOCK_THREAD_CPUTIME_ID) {
        constexpr long second = 1'000'000'000;
        const long passed = (time->tv_sec * second + time->tv_nsec) * haste;
        *time = {passed / second, passed % second};
    }
    return result;
}
