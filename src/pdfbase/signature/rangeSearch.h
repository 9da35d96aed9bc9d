#pragma once

// For the library's own sources.

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace PDF_Base {

// The value of a /ByteRange, wherever it stands: also in a text, or in an object that nothing refers to.
struct StatedRange {
    // The position behind the word "/ByteRange", or behind "obj" when the search is for IN_OBJECT.
    std::int64_t statedAt;
    std::int64_t length1, offset2, length2;  // -1 when the number is missing
};

// Finds all stated ranges in a file while somebody reads the file. take() gets the bytes in pieces of any
// size, and finish() returns the ranges.
class RangeSearch {
public:
    enum Place {
        BEHIND_NAME,  // the values of all /ByteRange, also those that aren't four numbers
        IN_OBJECT,    // objects that are an array of four numbers: a /ByteRange may refer to one
    };
    explicit RangeSearch(Place place = BEHIND_NAME) : place_(place) {}

    void take(std::string_view bytes);
    std::vector<StatedRange> finish();

private:
    void search(std::size_t end);

    const Place place_;
    std::string text_;            // what is still to be searched
    std::int64_t textStart_ = 0;  // the place of `text_` in the file
    std::vector<StatedRange> found_;
};

}  // namespace PDF_Base
