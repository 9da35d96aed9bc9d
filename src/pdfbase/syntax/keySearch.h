#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "pdfbase/export.h"
#include "pdfbase/syntax/byteCursor.h"

namespace PDF_Base {

// Passes over objects much quicker than one can parse them.
class PDFCORE_EXPORT KeySearch {
public:
    // `firstMissing`: from this number on the document has no objects.
    explicit KeySearch(unsigned firstMissing) : firstMissing_(firstMissing) {}

    // Whether readers may take something else out of the dictionary or array at the cursor, an entry comes
    // twice, or it refers to an object that is missing: then the parser has to look.
    bool isDoubtful(ByteCursor& cursor);

    // Behind these keys of the last dictionary, 0 where it doesn't have them.
    std::int64_t lengthPosition() const { return lengthPosition_; }
    std::int64_t filterPosition() const { return filterPosition_; }

private:
    struct Level {
        std::size_t firstKey;
        bool isDictionary;
        int parts = 1;  // of the last value: a reference has three
    };

    bool passWord(ByteCursor& cursor);
    bool passKey(ByteCursor& cursor);

    const std::int64_t firstMissing_;
    std::vector<Level> open_;
    std::vector<std::uint64_t> keys_;  // of the open dictionaries
    int digits_ = 0;                   // of the last word and the one before it, if they are numbers
    int digitsBefore_ = 0;
    std::int64_t number_ = 0;
    std::int64_t numberBefore_ = 0;
    bool isZero_ = false;
    std::int64_t lengthPosition_ = 0;
    std::int64_t filterPosition_ = 0;
};

}  // namespace PDF_Base
