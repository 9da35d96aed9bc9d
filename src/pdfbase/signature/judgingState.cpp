#include "pdfbase/signature/judgingState.h"

#include "pdfbase/document/documentState.h"
#include "pdfbase/io/fileRange.h"
#include "pdfbase/object/failure.h"

namespace PDF_Base {

JudgingState& judgingState(PDFDocument& document) {
    auto& state = document.getDocImpl()->source.judging;
    if (!state) {
        state = std::make_shared<JudgingState>();
    }
    return *state;
}

const std::vector<StatedRange>& rangesIn(PDFDocument& document) {
    auto& known = judgingState(document).ranges;
    if (!known) {
        std::istream& file = *document.getIstream();
        RangeSearch search;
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
