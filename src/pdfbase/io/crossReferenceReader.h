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
// The first definition of an object counts, so that newer definitions win. Nothing is reconstructed: when one
// section is damaged, read() fails.
class CrossReferenceReader {
public:
    CrossReferenceReader(ByteCursor& cursor, PDFDocImpl& document, std::int64_t headerOffset,
                         std::int64_t sourceLength);

    // Returns a B_LoadResult. A source that is too short to hold a document also gives LOAD_SOURCE_FAILED.
    int read();

private:
    int findStart();
    void goToSection(std::int64_t position);
    bool readSection();
    bool readTable();
    bool readTrailer();
    bool readStream(std::int64_t start, std::int64_t number);
    bool readRows(PDFDictionary& dictionary, const std::vector<std::uint8_t>& rows);
    void addRow(std::int64_t number, std::int64_t generation, int kind, std::int64_t location,
                std::int64_t genOrIndex);
    void keepTrailer(const PDFSmartPtr<PDFDictionary>& dictionary);

    ByteCursor& cursor_;
    PDFDocImpl& document_;
    const std::int64_t headerOffset_;
    const std::int64_t sourceLength_;
    ReadingBudget reading_;            // for all sections
    std::int64_t previous_ = 0;        // where the next section starts, counted from the header; 0 for none
    std::vector<std::int64_t> freed_;  // free in this table, but its /XRefStm may define them
    std::set<std::int64_t> deleted_;   // numbers that a newer table calls free
    std::set<std::int64_t> visited_;   // positions of sections
    XRefEntries::iterator next_;       // the place of the next row when the rows are sorted
};

}  // namespace PDF_Base
