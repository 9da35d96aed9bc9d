#pragma once

#include <ctime>

// Measures the processor time that passes from its construction on. Programs with sanitizers need about four
// times as much, so there this time counts only a quarter: tests can use the same limit in all builds.
class ProcessorTime {
public:
    double seconds() const {
#ifdef __SANITIZE_ADDRESS__
        constexpr int slowness = 4;
#else
        constexpr int slowness = 1;
#endif
        return static_cast<double>(std::clock() - start_) / CLOCKS_PER_SEC / slowness;
    }

private:
    const std::clock_t start_ = std::clock();
};
