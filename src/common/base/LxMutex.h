#pragma once

#include <mutex>

#include "common/export.h"

namespace TrelCommon {

// A lock that a thread may enter again while the thread already holds the lock. To enter the lock, make an
// LxMutex.
class TRELCOMMON_EXPORT LxLock {
public:
    LxLock() = default;
    LxLock(const LxLock&) = delete;
    LxLock& operator=(const LxLock&) = delete;

private:
    friend class LxMutex;
    std::recursive_mutex mutex_;
};

// Holds a lock until the end of the scope. Without an argument, it holds the one process-wide lock of the
// library; with a null pointer, it holds none.
class TRELCOMMON_EXPORT LxMutex {
public:
    LxMutex();
    explicit LxMutex(LxLock& lock) : LxMutex(&lock) {}
    explicit LxMutex(LxLock* lock);
    ~LxMutex() { unlock(); }
    LxMutex(const LxMutex&) = delete;
    LxMutex& operator=(const LxMutex&) = delete;

    void unlock();  // releases the lock before the end of the scope

    // Atomic operations; both return the new value.
    static int interlockedIncrement(int& value);
    static int interlockedDecrement(int& value);

private:
    LxLock* lock_;
};

}  // namespace TrelCommon
