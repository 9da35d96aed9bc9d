#pragma once

#include <string_view>

#include "pdfbase/codecs/filterOutput.h"
#include "pdfbase/codecs/filterTypes.h"
#include "pdfbase/codecs/memoryBlock.h"
#include "pdfbase/export.h"

// The filter engine decodes or encodes the bytes of a stream with one filter. Both functions return a
// FILTER_RESULT, throw nothing and keep no state between calls.
extern "C" {
// Replaces the content of `output` by the decoded input. After a failure this content is not to be used.
PDFCORE_EXPORT int FtCDecode(FtCMemBlockTD* input, FtCMemBlockTD* output,
                             const PDF_Base::FilterContTD* parameters);
// `flag` 2 closes ASCII85 data with its end mark. Flate, RunLength and CCITT replace the content of `output`.
// The other filters write at the position of `output`. For LZW and JBIG2 there is no encoder: the result is
// 0, and nothing is written.
PDFCORE_EXPORT int FtCEncode(FtCMemBlockTD* input, FtCMemBlockTD* output,
                             const PDF_Base::FilterContTD* parameters, int flag);
}

namespace PDF_Base {

// Like FtCDecode() and FtCEncode(), but for C++ callers. `output` must be empty at the start, and has a limit
// of its own.
PDFCORE_EXPORT int decodeFilter(ByteView input, const FilterContTD& parameters, FilterOutput& output);
PDFCORE_EXPORT int encodeFilter(ByteView input, const FilterContTD& parameters, bool endMark,
                                FilterOutput& output);

class PDFFilter;
class PDFStream;

// Like PDFFilter::decode(), but counts the work, for callers with a budget. Filters may unpack much data on
// the way, even when the result is small or decoding fails.
struct PDFCORE_EXPORT CountedDecoding {
    // All filters together may produce at most `limit` bytes.
    CountedDecoding(const PDFFilter& chain, ByteView bytes, std::vector<std::uint8_t>& decoded,
                    std::size_t limit);
    // Decodes the content of a stream with the stream's own filters. A content that still lies in its source
    // isn't kept in memory.
    CountedDecoding(const PDFStream& stream, std::vector<std::uint8_t>& decoded, std::size_t limit);

    int result = FILTER_NO_MEMORY;
    std::size_t work = 0;  // the output of all filters together, and a little for each filter
};

}  // namespace PDF_Base
