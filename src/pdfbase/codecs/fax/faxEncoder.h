#pragma once

#include "pdfbase/codecs/fax/faxRows.h"
#include "pdfbase/codecs/filterOutput.h"

namespace PDF_Base::fax {

// Writes rows as fax data. Call finish() at the end: it writes the bits that are still waiting.
class RowWriter {
public:
    RowWriter(std::int32_t columns, FilterOutput& output) : columns_(columns), output_(output) {}

    void writePlainRow(const Changes& row);
    void writeRowByAbove(const Changes& row, const Changes& above);
    void writeEndOfLine();
    void alignToByte();
    void finish();

private:
    void write(unsigned bits, int length);
    void writeRun(bool black, std::int32_t length);

    std::int32_t columns_;
    FilterOutput& output_;
    std::uint64_t waiting_ = 0;
    int waitingBits_ = 0;
};

// Lists the places where the colour of a row changes. In `bytes`, a 1 bit is a white pixel.
void findChanges(ByteView bytes, std::int32_t columns, Changes& row);

}  // namespace PDF_Base::fax
