#include "pdfbase/signature/judgingState.h"

#include <algorithm>

#include "pdfbase/document/documentState.h"
#include "pdfbase/io/fileRange.h"
#include "pdfbase/object/failure.h"

namespace PDF_Base {

// The allowance grows with the file, because the whole file is read again for some signatures, such as those
// with SHA-1. The largest documents that people sign need a few seconds. Only the processor time of this
// thread counts, so that other programs and slow disks don't use up the allowance.
JudgingState::JudgingState(std::int64_t length)
    : time(std::make_shared<quillmark::TimeAllowance>(
          CLOCK_THREAD_CPUTIME_ID, std::chrono::seconds(30) + std::chrono::nanoseconds(100) * length)) {}

JudgingState& judgingState(PDFDocument& document) {
    auto& state = document.getDocImpl()->source.judging;
    if (!state) {
        std::istream* const file = document.getIstream();
        state = std::make_shared<JudgingState>(file ? std::max<std::int64_t>(lengthOf(*file), 0) : 0);
    }
    return *state;
}

const std::vector<StatedRange>& rangesIn(PDFDocument& document, RangeSearch::Place place) {
    JudgingState& state = judgingState(document);
    auto& known = place == RangeSearch::BEHIND_NAME ? state.ranges : state.rangeObjects;
    if (!known) {
        std::istream& file = *document.getIstream();
        RangeSearch search(place);
        const bool isRead = readRange(file, 0, lengthOf(file), [&search](std::string_view block) {
            search.take(block);
            return true;
        });
        if (!isRead) {
            throw Failure(Failure::READING, "The document can't be read any more");
        }
        known = search.finish();
    }
    return *known;
}

}  // namespace PDF_Base
