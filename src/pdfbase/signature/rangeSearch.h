#pragma once

// For the library's own sources.

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace PDF_Base {

// The value of a /ByteRange, wherever it stands: also in a text, or in an object that nobody knows.
struct StatedRange {
    std::int64_t statedAt;                   // behind the name
    std::int64_t length1, offset2, length2;  // -1 where no such number is
};

// Finds them in the bytes of a file while somebody reads these, in pieces of any size.
class RangeSearch {
public:
    void take(std::string_view bytes);
    std::vector<StatedRange> finish();

private:
    void search(std::size_t end);

    std::string text_;            // what is still to be searched
    std::int64_t textStart_ = 0;  // in the file
    std::vector<StatedRange> found_;
};

}  // namespace PDF_Base
