#pragma once

#include <cstdint>
#include <set>
#include <vector>

#include "pdfbase/io/crossReference.h"
#include "pdfbase/io/readingBudget.h"
#include "pdfbase/syntax/byteCursor.h"

namespace PDF_Base {

class PDFDictionary;
class PDFDocImpl;

// Reads the cross-reference sections of a source, from the newest to the oldest, into the document's state.
// When several sections name a place for the same object, the newest section counts. Damaged sections aren't
// repaired here; see crossReferenceRepair.h.
class CrossReferenceReader {
public:
    CrossReferenceReader(ByteCursor& cursor, PDFDocImpl& document, std::int64_t headerOffset,
                         std::int64_t sourceLength);

    // Returns a B_LoadResult. It is LOAD_SOURCE_FAILED when the source is too short to hold a document, or
    // when the source fails while the last "startxref" is looked for.
    int read();

private:
    int findStart();
    void goToSection(std::int64_t position);
    bool readSection();
    bool readTable();
    bool readTrailer();
    bool readStream(std::int64_t start, std::int64_t number);
    bool readRows(PDFDictionary& dictionary, const std::vector<std::uint8_t>& rows);
    std::int64_t positionOf(std::int64_t offset) const;
    void addRow(std::int64_t number, std::int64_t generation, int kind, std::int64_t location,
                std::int64_t genOrIndex);
    void keepTrailer(const PDFSmartPtr<PDFDictionary>& dictionary);

    ByteCursor& cursor_;
    PDFDocImpl& document_;
    const std::int64_t headerOffset_;
    const std::int64_t sourceLength_;
    ReadingBudget reading_;  // limits how much is read of all sections together
    // The start of the section that is read next, counted from the header; 0 when all sections were read.
    std::int64_t previous_ = 0;
    // The numbers that the present table calls free. The stream that its /XRefStm names may have objects with
    // these numbers.
    std::vector<std::int64_t> freed_;
    std::set<std::int64_t> deleted_;  // the numbers that a newer table calls free
    std::set<std::int64_t> visited_;  // the positions of the sections that were read
    // The place in the document's entries where the next row probably belongs, because most rows are sorted.
    XRefEntries::iterator next_;
};

}  // namespace PDF_Base
