/*
 * Checks that LxMutex can be taken again by the thread that holds it, and that its counter helpers
 * lose no step when two threads use them.
 */
#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <future>

#include "common/base/LxMutex.h"

using TrelCommon::LxLock;
using TrelCommon::LxMutex;

TEST(Lock, IsFreeOnlyAfterEveryHolderIsGone) {
    std::promise<void> started;
    std::atomic<bool> entered = false;
    std::future<void> other;
    {
        const LxMutex outer;
        {
            LxMutex inner;
            inner.unlock();  // the destructor must not unlock it once more
        }
        other = std::async(std::launch::async, [&] {
            started.set_value();
            const LxMutex mine;
            entered = true;
        });
        // The promise shows that the other thread is running, so the timeout below means that
        // outer keeps it waiting, not that it started late.
        started.get_future().wait();
        EXPECT_EQ(other.wait_for(std::chrono::milliseconds(20)), std::future_status::timeout);
        EXPECT_FALSE(entered);
    }
    // outer must be gone by now, or this would wait forever.
    other.get();
    EXPECT_TRUE(entered);
}

TEST(Lock, HolderOfNothingAndCounters) {
    LxMutex nothing(static_cast<LxLock*>(nullptr));
    nothing.unlock();
    int counter = 0;
    const auto count = [&] {
        for (int i = 0; i < 10000; ++i) {
            LxMutex::interlockedIncrement(counter);
        }
    };
    // Both threads add 10000, so one lost step leaves the sum below 20000.
    auto first = std::async(std::launch::async, count), second = std::async(std::launch::async, count);
    first.get(), second.get();
    EXPECT_EQ(counter, 20000);
    counter = 0;
    EXPECT_EQ(LxMutex::interlockedIncrement(counter), 1);
    EXPECT_EQ(LxMutex::interlockedDecrement(counter), 0);
}
