#pragma once

#include <cstddef>
#include <cstdint>

#include "pdfbase/codecs/jbig2/result.h"

namespace jbig2 {

// Limits the work and memory of one decoder. Without a limit, a few bytes of JBIG2 could cost hours of work
// and all memory. A decoder may spend `limit` units of work, and hold `limit` / 4 bytes at the same time. A
// pixel that the arithmetic decoder decodes costs a unit, and so do eight copied pixels. A loop that can run
// more often than its data has bytes must spend something in each turn.
class Budget {
public:
    // The cost of one item, for example a number, a symbol or a cell of a grid.
    static constexpr std::uint64_t unitsOfItem = 64;

    explicit Budget(std::size_t limit) : unitsLeft_(limit), bytesLeft_(limit / 4) {}
    Budget(const Budget&) = delete;
    Budget& operator=(const Budget&) = delete;

    void spend(std::uint64_t units) {
        require(units <= unitsLeft_);
        unitsLeft_ -= units;
    }
    void spendItems(std::uint64_t count) {
        requireItems(count);
        unitsLeft_ -= count * unitsOfItem;
    }
    // Throws when the budget isn't enough for `count` items. Spends nothing.
    void requireItems(std::uint64_t count) const { require(count <= unitsLeft_ / unitsOfItem); }

private:
    friend class HeldBytes;
    std::uint64_t unitsLeft_;
    std::uint64_t bytesLeft_;
};

// Counts bytes as held until this object is destroyed.
class HeldBytes {
public:
    HeldBytes(Budget& budget, std::uint64_t bytes) : budget_(budget) { add(bytes); }
    ~HeldBytes() { budget_.bytesLeft_ += bytes_; }
    HeldBytes(const HeldBytes&) = delete;
    HeldBytes& operator=(const HeldBytes&) = delete;

    void add(std::uint64_t bytes) {
        require(bytes <= budget_.bytesLeft_);
        budget_.bytesLeft_ -= bytes;
        bytes_ += bytes;
    }
    Budget& budget() const { return budget_; }

private:
    Budget& budget_;
    std::uint64_t bytes_ = 0;
};

}  // namespace jbig2
