#pragma once

// For the library's own sources; not installed.

#include <cstddef>
#include <cstdint>

#include "pdfbase/io/objectWriter.h"

namespace PDF_Base {

// Limits the memory for copies of what pages share. In a small file, thousands of pages may share thousands
// of annotations. The budget is beyond what any real document needs.
class CopyBudget {
public:
    // Pays for a copy of the object. Returns false when the budget is used up.
    bool take(PDFObject& object) {
        constexpr std::int64_t leastMemory = 1000;      // what a small dictionary takes
        constexpr std::int64_t memoryOfCharacter = 10;  // references are short texts, but objects in memory
        if (left_ >= 0) {
            left_ -= leastMemory + memoryOfCharacter * static_cast<std::int64_t>(textLength(object));
        }
        return left_ >= 0;
    }

private:
    std::int64_t left_ = std::int64_t{1} << 29;
};

}  // namespace PDF_Base
