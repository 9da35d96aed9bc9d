#pragma once

#include <cstdint>
#include <set>
#include <vector>

#include "pdfbase/io/crossReference.h"
#include "pdfbase/syntax/byteCursor.h"

namespace PDF_Base {

class PDFDictionary;
class PDFDocImpl;

// Reads the cross-reference sections of a source, from the newest to the oldest, into the document's state.
// The first definition of an object counts, so that newer ones win. Nothing is reconstructed: when one
// section is damaged, read() fails.
class CrossReferenceReader {
public:
    CrossReferenceReader(ByteCursor& cursor, PDFDocImpl& document, std::int64_t headerOffset,
                         std::int64_t sourceLength);

    // Returns a B_LoadResult: LOAD_SOURCE_FAILED also for a source that is too short to hold a document.
    int read();

private:
    int findStart();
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
    std::int64_t previous_ = 0;        // where the next section starts, as written; 0 at the end of the chain
    std::vector<std::int64_t> freed_;  // free in this table, but the stream beside it may use them
    std::set<std::int64_t> deleted_;   // numbers that a newer table calls free
    std::set<std::int64_t> visited_;   // positions of sections
    XRefEntries::iterator next_;       // where the next row belongs if it is in order
};

}  // namespace PDF_Base
