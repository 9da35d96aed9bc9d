#pragma once

#include <string_view>

#include "pdfbase/codecs/filterOutput.h"
#include "pdfbase/codecs/filterTypes.h"
#include "pdfbase/codecs/memoryBlock.h"
#include "pdfbase/export.h"

// The filter engine takes the bytes of a stream through one filter. Both entries give a FILTER_RESULT, throw
// nothing and keep no state between calls.
extern "C" {
// Replaces the content of `output` by the decoded input. What it holds after a failure is no result.
PDFCORE_EXPORT int FtCDecode(FtCMemBlockTD* input, FtCMemBlockTD* output,
                             const PDF_Base::FilterContTD* parameters);
// `flag` 2 closes ASCII85 data with its end mark. Flate, RunLength and CCITT replace the content of `output`,
// the others write from its position on. LZW and JBIG2 cannot be encoded and give 0 without any output.
PDFCORE_EXPORT int FtCEncode(FtCMemBlockTD* input, FtCMemBlockTD* output,
                             const PDF_Base::FilterContTD* parameters, int flag);
}

namespace PDF_Base {

// The same with views and vectors, for C++ callers. `output` is empty at the start and knows its limit.
PDFCORE_EXPORT int decodeFilter(ByteView input, const FilterContTD& parameters, FilterOutput& output);
PDFCORE_EXPORT int encodeFilter(ByteView input, const FilterContTD& parameters, bool endMark,
                                FilterOutput& output);

// Whether all readers know the filter by this name.
bool isStandardFilter(std::string_view name);

// Of a stream in a document that is to be signed. Two are many.
inline constexpr std::size_t mostFilters = 16;

class PDFFilter;

// PDFFilter::decode() for callers with a budget: much may be unpacked on the way to nothing, or to a failure.
struct PDFCORE_EXPORT CountedDecoding {
    // The limit holds for `work`.
    CountedDecoding(const PDFFilter& chain, ByteView bytes, std::vector<std::uint8_t>& decoded,
                    std::size_t limit);

    int result = FILTER_NO_MEMORY;
    std::size_t work = 0;  // what all filters gave together, and a little for each
};

}  // namespace PDF_Base
