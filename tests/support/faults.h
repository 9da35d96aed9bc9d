#pragma once

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <istream>
#include <ostream>
#include <string>

// Counts the accesses to streams and to the disk, and lets one of them fail. failAtEveryPoint() runs a parser
// or writer many times, and lets a different access fail in each run:
//
//     failAtEveryPoint("load", [&](Faults& faults) {
//         FaultyInput input(faults, file);
//         return whatComesOut(input);  // or an exception
//     });
struct Faults {
    int failing = 0;  // the number of the access that fails, from 1; 0: none
    int seen = 0;

    bool isNow() { return ++seen == failing; }
    bool wereReached() const { return failing > 0 && seen >= failing; }
};

// A stream that is read in blocks of 512 bytes. Each block counts as an access, and so does each call of
// seekg() or tellg().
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

// As long as this object lives, this process's accesses to files can fail: reading, writing, flushing to the
// disk and renaming. The test also fails when a file is renamed before it was flushed, because the file could
// be empty after a power cut.
class FaultyDisk {
public:
    explicit FaultyDisk(Faults& faults);
    ~FaultyDisk();
    FaultyDisk(const FaultyDisk&) = delete;
    FaultyDisk& operator=(const FaultyDisk&) = delete;
};

// As long as this object lives, this process can write no more than `room` bytes to a file.
class FullDisk {
public:
    explicit FullDisk(rlim_t room = 0) {
        std::signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &usual_);
        const rlimit small{room, usual_.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
    }
    ~FullDisk() { setrlimit(RLIMIT_FSIZE, &usual_); }
    FullDisk(const FullDisk&) = delete;
    FullDisk& operator=(const FullDisk&) = delete;

private:
    rlimit usual_{};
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

// Runs the operation many times. In the first run its first access fails, in the second run its second
// access, and so on, until a run has no such access. Each run has to throw, or to return the same as a run
// without faults. Prints and returns the number of accesses that can fail.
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
