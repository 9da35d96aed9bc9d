#pragma once

#include <iosfwd>
#include <vector>

#include "digsign/export.h"

namespace PDF_Base {
class PDFDocument;
}

namespace PDF_DigSign {

// The states that a document's file went through. Each save that was appended ends with an end-of-file
// marker, so the file up to a marker is what there was at that time. Holds a copy of the file.
//
// Only "%%EOF" with CR LF counts, wherever it stands. So this doesn't tell whether a document was changed
// after signing: PDFDigSignVerify::coversWholeInput() does.
class PDFSIGNER_EXPORT PDFDigSignVersion {
public:
    // A source that cannot be sought, or has more than 2 GB, has no revisions.
    explicit PDFDigSignVersion(PDF_Base::PDFDocument* document);

    // The last revision; -1 when there is none.
    int getMaxNum() const { return static_cast<int>(ends_.size()) - 1; }
    std::vector<int> getEnds() const { return ends_; }  // the lengths of the revisions
    // Revisions count from 0, the oldest. False when there is none of this number or writing fails.
    bool getPdf(int index, std::ostream& out);

private:
    std::vector<char> file_;
    std::vector<int> ends_;
};

}  // namespace PDF_DigSign
