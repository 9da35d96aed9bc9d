#pragma once

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <istream>
#include <ostream>
#include <string>

// Lets the N-th operation of streams and of the disk fail, once, for every N. One call tests a parser or
// writer:
//
//     failAtEveryPoint("load", [&](Faults& faults) {
//         FaultyInput input(faults, file);
//         return whatComesOut(input);  // or an exception
//     });
struct Faults {
    int failing = 0;  // the operation that fails, counted from 1; 0: none
    int seen = 0;

    bool isNow() { return ++seen == failing; }
    bool wereReached() const { return failing > 0 && seen >= failing; }
};

// Reads in blocks of 512 bytes, each of them an operation, like each move to another place.
class FaultyInput : public std::istream {
public:
    FaultyInput(Faults& faults, std::string content);
    ~FaultyInput() override;
};

class FaultyOutput : public std::ostream {
public:
    explicit FaultyOutput(Faults& faults);
    ~FaultyOutput() override;
    const std::string& bytes() const;
};

// As long as this object lives, this process's operations on files can fail: reading, writing, flushing to
// the disk and renaming. The test fails when a file gets its name before it was flushed: after a power cut it
// would be empty.
class FaultyDisk {
public:
    explicit FaultyDisk(Faults& faults);
    ~FaultyDisk();
    FaultyDisk(const FaultyDisk&) = delete;
    FaultyDisk& operator=(const FaultyDisk&) = delete;
};

// As long as this object lives, this process can open no file.
class NoFileDescriptors {
public:
    NoFileDescriptors() {
        getrlimit(RLIMIT_NOFILE, &usual_);
        const rlimit none{0, usual_.rlim_max};
        setrlimit(RLIMIT_NOFILE, &none);
    }
    ~NoFileDescriptors() { setrlimit(RLIMIT_NOFILE, &usual_); }
    NoFileDescriptors(const NoFileDescriptors&) = delete;
    NoFileDescriptors& operator=(const NoFileDescriptors&) = delete;

private:
    rlimit usual_{};
};

// Runs the operation with a fault at its first point, its second and so on, until it ends without a fault.
// Each run has to throw, or to give the same as without faults. Prints and returns the number of points.
template <typename Operation>
int failAtEveryPoint(const char* name, Operation operation) {
    constexpr int mostPoints = 100'000;
    Faults none;
    const std::string expected = operation(none);
    int point = 1;
    for (; point < mostPoints; ++point) {
        Faults faults{point};
        bool isComplete = true;
        try {
            EXPECT_EQ(operation(faults), expected) << name << ", fault at point " << point;
        } catch (...) {
            isComplete = false;
        }
        if (!faults.wereReached()) {
            EXPECT_TRUE(isComplete) << name << " fails without a fault";
            break;
        }
    }
    std::cout << name << ": " << point - 1 << " failing points\n";
    EXPECT_GT(point, 1) << name << " never touched what could fail";
    return point - 1;
}
