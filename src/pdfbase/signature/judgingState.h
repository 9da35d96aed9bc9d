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

// All that is known about a document's signatures, so that it is found out only once, and how long that may
// take: a small file has room for thousands of them.
struct JudgingState {
    explicit JudgingState(std::int64_t length);  // takes the length of the file

    std::optional<std::vector<StatedRange>> ranges;      // all that the file holds anywhere
    std::shared_ptr<const SignedRevision> lastRevision;  // the last that was asked for
    DigestedStarts digestedStarts;
    std::map<const PDFDictionary*, std::shared_ptr<const DocumentSignature>> signatures;
    std::optional<std::set<unsigned>> shownObjects;  // numbers of the objects that notes show
    std::shared_ptr<quillmark::TimeAllowance> time;
};

JudgingState& judgingState(PDFDocument& document);

// All values of /ByteRange in the file that the document was loaded from. The file is searched only once.
const std::vector<StatedRange>& rangesIn(PDFDocument& document);

}  // namespace PDF_Base
