#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "pdfbase/syntax/byteCursor.h"

namespace PDF_Base {

// Passes over objects much quicker than one can parse them.
class KeySearch {
public:
    // `firstMissing`: from this number on the document has no objects.
    explicit KeySearch(unsigned firstMissing) : firstMissing_(firstMissing) {}

    // Whether the dictionary or array at the cursor may hold an entry twice, or refer to another generation
    // than 0 or to an object that is missing: then the parser has to look. Other objects do neither.
    bool isDoubtful(ByteCursor& cursor);
    // Behind the key of the last object that says how long its content is, -1 where there is none.
    std::int64_t lengthPosition() const { return lengthPosition_; }

private:
    struct Level {
        std::size_t firstKey;
        bool isDictionary;
        bool wantsValue;
    };

    bool passKey(ByteCursor& cursor);

    const std::int64_t firstMissing_;
    std::vector<Level> open_;
    std::vector<std::uint64_t> keys_;  // of the open dictionaries
    std::int64_t lengthPosition_ = -1;
};

}  // namespace PDF_Base
