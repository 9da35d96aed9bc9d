#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>

#include "pdfbase/codecs/filterTypes.h"
#include "pdfbase/object/failure.h"

namespace PDF_Base {

// Limits the memory that a document may take for its unpacked objects and cross references. Without a limit,
// a few kilobytes of Flate data could fill gigabytes. The limit grows with the length of the source, and is
// beyond what any real document needs.
class UnpackingBudget {
public:
    static constexpr std::size_t smallestObject = 64;  // the least memory that one object takes

    explicit UnpackingBudget(std::int64_t sourceLength = 0)
        : left_((std::int64_t{1} << 27) + 400 * sourceLength) {}

    std::size_t left() const { return static_cast<std::size_t>(left_); }
    void take(std::size_t bytes) {
        if (bytes > left()) {
            fail();
        }
        left_ -= static_cast<std::int64_t>(bytes);
    }
    [[noreturn]] static void fail() {
        throw Failure(Failure::READING, "The document unpacks to more than it may");
    }

private:
    std::int64_t left_;
};

// Returns the most bytes to which the contents of a page may unpack, when they have `stored` bytes in the
// file. Nobody keeps the unpacked contents, so the budget of the document doesn't count them.
inline std::size_t mostContents(std::size_t stored) {
    return std::min(UnpackingBudget(static_cast<std::int64_t>(stored)).left(), maximumFilterOutput);
}

}  // namespace PDF_Base
