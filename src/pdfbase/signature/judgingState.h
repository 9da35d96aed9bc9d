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

// What was found out about a document's signatures, so that it is found out once, and how long that may take:
// a small file has room for thousands of them.
struct JudgingState {
    explicit JudgingState(std::int64_t length);  // of the file

    std::optional<std::vector<StatedRange>> ranges;      // that the file holds anywhere
    std::shared_ptr<const SignedRevision> lastRevision;  // that was asked for
    DigestedStarts digestedStarts;
    std::map<const PDFDictionary*, std::shared_ptr<const DocumentSignature>> signatures;
    std::optional<std::set<unsigned>> shownObjects;  // numbers of what notes show
    std::shared_ptr<quillmark::TimeAllowance> time;
};

JudgingState& judgingState(PDFDocument& document);

// Those in the file that the document was loaded from, which is searched only once.
const std::vector<StatedRange>& rangesIn(PDFDocument& document);

}  // namespace PDF_Base
