#pragma once

#include <cstdint>
#include <map>
#include <string_view>

#include "pdfbase/object/dictionary.h"

namespace PDF_Base {

class PDFWriter;

// The end of a file: where its objects stand, and the trailer. Offsets count from the header, which stands
// `headerOffset` bytes behind the start of the output. `trailer` belongs to this one save and gets the last
// entries here.

// Where an object stands, in the terms of cross-reference streams.
struct CrossReferenceRow {
    int kind = 1;               // 0 free, 1 in the file, 2 in an object stream
    std::int64_t location = 0;  // offset, or number of the object stream
    unsigned last = 0;          // generation, or index in the object stream
};
using CrossReferenceRows = std::map<unsigned, CrossReferenceRow>;  // by object number

// A whole file: one table of all numbers.
void writeFileEnd(PDFWriter& writer, PDFDictionary& trailer, std::int64_t headerOffset);

// A section by itself, for files that have several. It takes the form of a stream when the trailer's /Type
// says so; the stream then becomes object `number`, for which there must be a row.
PDFCORE_EXPORT void writeSection(PDFWriter& writer, PDFDictionary& trailer, const CrossReferenceRows& rows,
                                 unsigned size, unsigned number);

// An update: the objects written behind the source's bytes. The section takes the form of the source's newest
// one, a table or a stream; the stream becomes object `nextNumber`. `previous` is the offset of that section.
void writeUpdateEnd(PDFWriter& writer, PDFDictionary& trailer, std::int64_t headerOffset,
                    std::int64_t previous, unsigned nextNumber);

// The same with these rows, and without an older section unless the trailer names one. The trailer is that of
// a stream when its /Type says so; a table has no place for objects in object streams.
void writeSectionEnd(PDFWriter& writer, PDFDictionary& trailer, std::int64_t headerOffset,
                     CrossReferenceRows rows, unsigned nextNumber);

}  // namespace PDF_Base
