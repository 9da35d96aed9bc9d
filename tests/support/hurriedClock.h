#pragma once

// While this object exists, the clock that measures a thread's processor time runs `times` times as fast. So
// a test sees what happens when work takes too long, without taking that long itself.
class HurriedClock {
public:
    explicit HurriedClock(int times);
    ~HurriedClock();
    HurriedClock(const HurriedClock&) = delete;
    HurriedClock& operator=(const HurriedClock&) = delete;
};
