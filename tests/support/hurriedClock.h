#pragma once

// While it lives, the processor time of each thread goes so many times as fast. So a test sees what happens
// when work takes too long, without taking that long itself.
class HurriedClock {
public:
    explicit HurriedClock(int times);
    ~HurriedClock();
    HurriedClock(const HurriedClock&) = delete;
    HurriedClock& operator=(const HurriedClock&) = delete;
};
