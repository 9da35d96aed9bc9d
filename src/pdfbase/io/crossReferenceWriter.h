#pragma once

#include <cstdint>
#include <string_view>

#include "pdfbase/object/dictionary.h"

namespace PDF_Base {

class PDFWriter;

// The end of a file: where its objects stand, and the trailer. Offsets count from the header, which stands
// `headerOffset` bytes behind the start of the output. `trailer` belongs to this one save and gets the last
// entries here.

// A whole file: one table of all numbers.
void writeFileEnd(PDFWriter& writer, PDFDictionary& trailer, std::int64_t headerOffset);

// An update: the objects written behind the source's bytes. The section takes the form of the source's newest
// one, a table or a stream; the stream becomes object `nextNumber`. `previous` is the offset of that section.
void writeUpdateEnd(PDFWriter& writer, PDFDictionary& trailer, std::int64_t headerOffset,
                    std::int64_t previous, unsigned nextNumber);

}  // namespace PDF_Base
