/*
 * Checks which signals and slots connect, and how a call travels from a signal through its slots.
 * A Listener adds its letter to a shared string, so the string shows which slots ran and in what
 * order. A slot has to be bound before connect() takes it.
 */
#include "contents/signalSlot.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>

using namespace PDF_Base;

namespace {

struct Listener {
    std::string* heard;
    char name;
    // When this is set, event() destroys that slot while the signal is still going through its
    // slots.
    std::unique_ptr<Slot>* ended = nullptr;

    void event() {
        *heard += name;
        if (ended) {
            ended->reset();
        }
    }
    int sum(int first, int second) { return first + second; }
};

TEST(Signal, connectsOnlyWithUsableSlotsAndOnce) {
    std::string heard;
    Listener listener{&heard, 'a'};
    Signal signal("signal");
    Signal otherSignal("other");
    Slot slot;
    connect(signal, signal, true);
    connect(signal, otherSignal, true);
    connect(signal, slot, true);
    EXPECT_TRUE(signal.getPeers().empty());
    EXPECT_TRUE(slot.getPeers().empty());
    EXPECT_STREQ(slot.getName(), "Uninitialized-Slot");

    slot.bind(&listener, &Listener::event, "slot");
    EXPECT_STREQ(slot.getName(), "slot");
    // The two may come in either order, and the second call adds no second link.
    connect(slot, signal, true);
    connect(signal, slot, false);
    EXPECT_EQ(signal.getPeers().size(), 1U);
    EXPECT_EQ(slot.getPeers().size(), 1U);
    signal();
    EXPECT_EQ(heard, "a");
}

TEST(Signal, callsItsSlotsInOrderAndNoneThatEnded) {
    std::string heard;
    auto last = std::make_unique<Slot>();
    Listener a{&heard, 'a'};
    Listener b{&heard, 'b', &last};
    Listener c{&heard, 'c'};
    Signal signal("signal");
    Slot first;
    Slot second;
    first.bind(&a, &Listener::event, "first");
    second.bind(&b, &Listener::event, "second");
    last->bind(&c, &Listener::event, "last");
    connect(signal, second, true);
    connect(signal, *last, true);
    // False puts the slot in front of the others. The call runs `first`, then `second`, which
    // destroys `last`, so 'c' isn't heard.
    connect(signal, first, false);
    signal();
    EXPECT_EQ(heard, "ab");
    EXPECT_EQ(signal.getPeers().size(), 2U);
    signal(1);  // no slot takes a number
    EXPECT_EQ(heard, "ab");
}

TEST(Signal, combinesAnswersUntilTheCombinerStops) {
    Listener listener{};
    Signal signal("signal", [](int& result, int answer) {
        result += answer;
        return result < 10;
    });
    Slot slots[3];
    for (Slot& slot : slots) {
        slot.bind(&listener, &Listener::sum, "slot");
        connect(signal, slot, true);
    }
    // The slot takes two numbers, so a call with one number gives 0.
    EXPECT_EQ(slots[0](1), 0);
    // Each slot answers 5. The sum is 5 after the first and 10 after the second, where the
    // combiner returns false, so the third slot doesn't add its 5.
    EXPECT_EQ(signal(2, 3), 10);
}

}  // namespace
