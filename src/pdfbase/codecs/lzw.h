#pragma once

#include "pdfbase/codecs/filterOutput.h"
#include "pdfbase/codecs/filterTypes.h"
#include "pdfbase/export.h"

namespace PDF_Base {

// The two ways in which LZW codes are packed into bytes. PDF begins a byte with its highest bit, and GIF with
// the lowest bit. The codes become longer while the table grows. In PDF files, this usually happens one code
// earlier than necessary (`earlyChange`).
struct LzwFormat {
    bool lowestBitFirst = false;
    bool earlyChange = true;
    int minimumCodeSize = 8;  // bits of a plain value: 1 to 11

    static LzwFormat pdf(bool earlyChange) { return {false, earlyChange, 8}; }
    static LzwFormat gif(int minimumCodeSize) { return {true, false, minimumCodeSize}; }
};

// Appends the decoded bytes and returns the number of input bytes that belong to the data. This is less than
// the whole input when the end code or an invalid code comes earlier. Returns 0 when `minimumCodeSize` is out
// of its range.
PDFCORE_EXPORT std::size_t decodeLzw(ByteView input, LzwFormat format, FilterOutput& output);

// The filter LZWDecode. Returns a FILTER_RESULT. When other bytes than line ends follow the data, returns the
// number of bytes that were read.
int FtCLzwDecode(ByteView input, const FilterContTD& parameters, FilterOutput& output);

}  // namespace PDF_Base
