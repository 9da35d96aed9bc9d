#pragma once

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <utility>

template <typename Work>
double milliseconds(Work work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

// The most memory that this process has used so far, in MiB.
inline long peakMemory() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    return usage.ru_maxrss / 1024;
}

// What some work has cost in a process of its own.
struct Cost {
    double milliseconds = 0;  // processor time, because other programs may use the machine, too
    long megabytes = 0;
};

// The best of several runs.
template <class Work>
Cost costOf(Work work, int runs = 3) {
    Cost best;
    for (int run = 0; run < runs; ++run) {
        const pid_t child = fork();
        if (child == 0) {
            work();
            _exit(0);
        }
        int status = 0;
        rusage usage{};
        wait4(child, &status, 0, &usage);
        const auto milliseconds = [](const timeval& time) {
            return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_usec) / 1e3;
        };
        const double time = milliseconds(usage.ru_utime) + milliseconds(usage.ru_stime);
        if (status != 0) {
            std::puts("a run failed");
        }
        if (run == 0 || time < best.milliseconds) {
            best = {time, usage.ru_maxrss / 1024};
        }
    }
    return best;
}

// The best of several runs of both works. They run in turn, so that a busy moment hits both.
template <class Work, class PeerWork>
std::pair<Cost, Cost> costsInTurn(Work work, PeerWork peerWork, int rounds = 5) {
    std::pair<Cost, Cost> best{costOf(work, 1), costOf(peerWork, 1)};
    const auto improve = [](Cost& least, Cost cost) {
        least = cost.milliseconds < least.milliseconds ? cost : least;
    };
    for (int round = 1; round < rounds; ++round) {
        improve(best.first, costOf(work, 1));
        improve(best.second, costOf(peerWork, 1));
    }
    return best;
}
