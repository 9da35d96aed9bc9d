#pragma once

#include <cstdint>
#include <vector>

#include "pdfbase/codecs/bitReader.h"

namespace PDF_Base::fax {

// A row as the places where its colour changes: first to black, then to white, and so on. The places rise,
// and all lie before the end of the row.
using Changes = std::vector<std::int32_t>;

enum class RowResult {
    COMPLETE,
    DAMAGED,  // the row holds what was read before the fault
    CUT,      // like DAMAGED, but almost no data is left
};

// Reads rows from fax data, one at a time. Both CCITTFaxDecode and the MMR coding of JBIG2 use this class.
class RowReader {
public:
    RowReader(ByteView data, std::int32_t columns) : bits_(data), columns_(columns) {}

    RowResult readPlainRow();    // coded without the row before
    RowResult readRowByAbove();  // coded by differences to the row before, which is white for the first row
    const Changes& row() const { return row_; }

    // If an end of line comes next, passes over it and over the 0 bits in front of it. Returns whether there
    // was an end of line. When more than eleven bits are left and all of them are 0, passes over them, too,
    // and returns false.
    bool passEndOfLine();
    // Passes over everything up to the next end of line, and over the end of line itself. When there is none,
    // passes over all data and returns false.
    bool findEndOfLine();

    BitReader& bits() { return bits_; }

private:
    std::int64_t readRun(bool black);
    std::size_t passEqualChanges();
    void changeAt(std::int32_t place);
    RowResult failAt(std::int64_t place);

    BitReader bits_;
    std::int32_t columns_;
    Changes row_;
    Changes above_;
};

// Draws the black runs into a row that is white. `blackBit` is the value of a black pixel.
void drawBlackRuns(const Changes& row, std::int32_t columns, bool blackBit, std::uint8_t* bytes);

}  // namespace PDF_Base::fax
