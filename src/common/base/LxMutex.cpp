#include "common/base/LxMutex.h"

#include <atomic>
#include <utility>

namespace TrelCommon {

namespace {

LxLock& processWideLock() {
    static LxLock& lock = *new LxLock;  // never destroyed: other libraries' static objects use it at exit
    return lock;
}

}  // namespace

LxMutex::LxMutex() : LxMutex(processWideLock()) {}

LxMutex::LxMutex(LxLock* lock) : lock_(lock) {
    if (lock_) {
        lock_->mutex_.lock();
    }
}

void LxMutex::unlock() {
    if (LxLock* held = std::exchange(lock_, nullptr)) {
        held->mutex_.unlock();
    }
}

int LxMutex::interlockedIncrement(int& value) {
    return std::atomic_ref(value).fetch_add(1) + 1;
}

int LxMutex::interlockedDecrement(int& value) {
    return std::atomic_ref(value).fetch_sub(1) - 1;
}

}  // namespace TrelCommon
