#pragma once

// For the library's own sources.

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <vector>

#include "pdfbase/signature/digestedStarts.h"
#include "pdfbase/signature/rangeSearch.h"
#include "platform/timeAllowance.h"

namespace PDF_Base {

class PDFDictionary;
class PDFDocument;
class SignedRevision;
struct DocumentSignature;

// Keeps what was found out about a document's signatures, so that the work is done only once. Also limits the
// time for this work, because a small file can hold thousands of signatures.
struct JudgingState {
    explicit JudgingState(std::int64_t length);  // takes the length of the file

    std::optional<std::vector<StatedRange>> ranges, rangeObjects;  // see rangesIn()
    std::shared_ptr<const SignedRevision> lastRevision;            // what SignedRevision::of() found last
    DigestedStarts digestedStarts;
    std::map<const PDFDictionary*, std::shared_ptr<const DocumentSignature>> signatures;
    // The numbers of the objects that annotations refer to. A viewer may show the /Contents of such an object
    // as the text of a note.
    std::optional<std::set<unsigned>> shownObjects;
    std::shared_ptr<quillmark::TimeAllowance> time;
};

JudgingState& judgingState(PDFDocument& document);

// Returns all values of /ByteRange in the file that the document was loaded from. With
// RangeSearch::IN_OBJECT, returns the arrays of four numbers that a /ByteRange may refer to. The file is
// searched only once for each `place`.
const std::vector<StatedRange>& rangesIn(PDFDocument& document,
                                         RangeSearch::Place place = RangeSearch::BEHIND_NAME);

}  // namespace PDF_Base
