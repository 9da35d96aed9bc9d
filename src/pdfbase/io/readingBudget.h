#pragma once

#include <cstdint>

#include "pdfbase/object/failure.h"

namespace PDF_Base {

// Limits how many bytes of a source are read for one purpose: to read its objects, to search for the ends of
// its streams, or to read its cross references. In sound files, these parts stand side by side, so that each
// byte is read once or twice. In hostile files, they lie in each other, and reading the same bytes again and
// again would take hours. A damaged file may reach the limit, too: where a large part of it was replaced by
// zeros, each lost object is searched up to the end of the zeros.
class ReadingBudget {
public:
    explicit ReadingBudget(std::int64_t sourceLength = 0) : left_(4 * sourceLength + 1'000'000) {}

    void take(std::int64_t bytes) {
        left_ -= bytes;
        if (left_ < 0) {
            throw Failure(Failure::READING, "The file is damaged, or it is no PDF document.");
        }
    }

private:
    std::int64_t left_;
};

}  // namespace PDF_Base
