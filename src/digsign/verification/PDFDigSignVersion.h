#pragma once

#include <iosfwd>
#include <vector>

#include "digsign/export.h"

namespace PDF_Base {
class PDFDocument;
}

namespace PDF_DigSign {

// The states that a document's file went through. Each save that was appended ends with an end-of-file
// marker, so the bytes up to a marker are the whole file as it was after that save. The object holds a copy
// of the file.
//
// A "%%EOF" counts as a marker only when CR LF follows. So the revisions don't tell whether a document was
// changed after signing: call PDFDigSignVerify::coversWholeInput() for that.
class PDFSIGNER_EXPORT PDFDigSignVersion {
public:
    // There are no revisions when the source can't be read, or when it has 2 GiB or more.
    explicit PDFDigSignVersion(PDF_Base::PDFDocument* document);

    // The index of the last revision; -1 when there is none.
    int getMaxNum() const { return static_cast<int>(ends_.size()) - 1; }
    std::vector<int> getEnds() const { return ends_; }  // the lengths of the revisions
    // Writes a revision. The oldest one has the index 0. Returns false when there is no such revision or
    // writing fails.
    bool getPdf(int index, std::ostream& out);

private:
    std::vector<char> file_;
    std::vector<int> ends_;
};

}  // namespace PDF_DigSign
