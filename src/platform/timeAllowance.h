#pragma once

// For the project's own sources; not installed.

#include <algorithm>
#include <chrono>
#include <ctime>

namespace quillmark {

// A limit for the total time of work that a stranger's document can make very long.
class TimeAllowance {
public:
    using Time = std::chrono::nanoseconds;

    TimeAllowance(clockid_t clock, Time whole) : clock_(clock), left_(whole) {}

    bool isOver() const { return left_ <= Time::zero(); }

    // Takes time from the allowance as long as this object exists. When one Use is made during another, their
    // common time is counted once. The time `free` at the start isn't counted, so that many short uses don't
    // add up.
    class Use {
    public:
        explicit Use(TimeAllowance& allowance, Time free = Time::zero())
            : allowance_(allowance), end_(allowance.now() + allowance.left_ + free) {}
        ~Use() { allowance_.left_ = std::clamp(left(), Time::zero(), allowance_.left_); }
        Use(const Use&) = delete;
        Use& operator=(const Use&) = delete;

        Time left() const { return end_ - allowance_.now(); }
        bool isOver() const { return left() <= Time::zero(); }

    private:
        TimeAllowance& allowance_;
        Time end_;
    };

private:
    Time now() const {
        timespec time{};
        clock_gettime(clock_, &time);
        return std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec);
    }

    clockid_t clock_;
    Time left_;
};

}  // namespace quillmark
