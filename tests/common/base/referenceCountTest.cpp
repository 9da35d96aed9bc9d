/*
 * Checks the reference counting of LxRCObject and LxPtr with an object that reports its own
 * deletion. Counted adds one to a counter that belongs to the test, so the counter can still be
 * read when the object is gone. For this reason each test declares the counter before the pointers
 * that own the objects.
 */
#include <gtest/gtest.h>

#include <atomic>
#include <thread>
#include <vector>

#include "common/base/LxPtr.h"
#include "common/base/LxRCObject.h"

using TrelCommon::LxPtr;
using TrelCommon::LxRCObject;

namespace {

class Counted : public LxRCObject {
public:
    explicit Counted(std::atomic<int>& deleted, LxPtr<Counted> next = {}) : next_(next), deleted_(deleted) {}
    ~Counted() override { ++deleted_; }
    unsigned getTypeID() const override { return 1; }
    icu::UnicodeString getTypeName() const override { return u"Counted"; }

    LxPtr<Counted> next_;

private:
    std::atomic<int>& deleted_;
};

}  // namespace

TEST(ReferenceCount, ReleaseDeletesAndRemoveRefDoesNot) {
    std::atomic<int> deleted = 0;
    auto* object = new Counted(deleted);
    EXPECT_EQ(object->getRefCount(), 0);
    EXPECT_EQ(object->addRef(), 1);
    EXPECT_EQ(object->removeRef(), 0);
    EXPECT_EQ(deleted, 0);
    EXPECT_TRUE(object->isA(0x90AF0240) && object->isA(0xA4EBD8C4));
    EXPECT_FALSE(object->isA(1));  // Counted has this ID, but it doesn't override isA()
    // The count is back at 0 and the object still exists, so release() takes it to -1 and deletes
    // it.
    EXPECT_EQ(object->release(), -1);
    EXPECT_EQ(deleted, 1);
}

TEST(ReferenceCount, PointerSurvivesAssignmentFromWhatItOwns) {
    std::atomic<int> deleted = 0;
    LxPtr<Counted> list(new Counted(deleted, new Counted(deleted)));
    // The right side lives inside the object that this assignment deletes. The new object must get
    // its reference before the old one is released, or next_ would vanish together with its owner.
    list = list->next_;
    EXPECT_EQ(deleted, 1);
    EXPECT_EQ(list->getRefCount(), 1);
    list = *&list;
    const LxPtr<LxRCObject> base = list;
    EXPECT_EQ(list->getRefCount(), 2);
    list = nullptr;
    EXPECT_EQ(base->getRefCount(), 1);
    EXPECT_EQ(deleted, 1);
}

TEST(ReferenceCount, ThreadsDeleteExactlyOnce) {
    for (int round = 0; round < 200; ++round) {
        std::atomic<int> deleted = 0;
        std::vector<std::thread> threads;
        {
            // This pointer goes away while the threads may still be copying theirs, so the last
            // release can happen in different threads from round to round.
            const LxPtr<Counted> first(new Counted(deleted));
            for (int i = 0; i < 4; ++i) {
                threads.emplace_back([held = first] {
                    for (int copy = 0; copy < 100; ++copy) {
                        const LxPtr<Counted> another = held;
                    }
                });
            }
        }
        for (std::thread& thread : threads) {
            thread.join();
        }
        threads.clear();
        ASSERT_EQ(deleted, 1);
    }
}
