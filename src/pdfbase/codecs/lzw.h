#pragma once

#include "pdfbase/codecs/filterOutput.h"
#include "pdfbase/codecs/filterTypes.h"
#include "pdfbase/export.h"

namespace PDF_Base {

// How LZW codes are packed into bytes. PDF files fill a byte from its highest bit on, and GIF files from the
// lowest bit on. The codes become longer as the data goes on. With `earlyChange`, which most PDF files need,
// this happens one code earlier than necessary.
struct LzwFormat {
    bool lowestBitFirst = false;
    bool earlyChange = true;
    int minimumCodeSize = 8;  // the number of bits of an uncompressed value, from 1 to 11

    static LzwFormat pdf(bool earlyChange) { return {false, earlyChange, 8}; }
    static LzwFormat gif(int minimumCodeSize) { return {true, false, minimumCodeSize}; }
};

// Appends the decoded bytes and returns the number of input bytes that belong to the data. This is less than
// the whole input when the end code or an invalid code comes earlier. Returns 0 when `minimumCodeSize` is out
// of its range.
PDFCORE_EXPORT std::size_t decodeLzw(ByteView input, LzwFormat format, FilterOutput& output);

// Decodes LZW data of PDF and GIF files. Returns FILTER_SUCCESS when the whole input was used. Line ends
// behind the data of a PDF file count as used, too. Returns FILTER_DATA_ERROR when nothing was used.
// Otherwise returns the number of bytes that were used.
int FtCLzwDecode(ByteView input, const FilterContTD& parameters, FilterOutput& output);

}  // namespace PDF_Base
