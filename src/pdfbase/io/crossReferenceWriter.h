#pragma once

#include <cstdint>
#include <map>
#include <string_view>

#include "pdfbase/object/dictionary.h"

namespace PDF_Base {

class PDFWriter;

// These functions write the end of a file: the places of its objects, and the trailer. Offsets count from the
// header, which stands `headerOffset` bytes behind the start of the output. `headerOffset` is negative when
// the output is only the last part of a file, and the header stands in an earlier part. The functions change
// `trailer`.

// The place of an object, with the same three numbers as in a cross-reference stream.
struct CrossReferenceRow {
    int kind = 1;               // 0 free, 1 in the file, 2 in an object stream
    std::int64_t location = 0;  // offset, or number of the object stream
    unsigned last = 0;          // generation, or index in the object stream
};
using CrossReferenceRows = std::map<unsigned, CrossReferenceRow>;  // by object number

// Writes the end of a file that was written as a whole. The cross references are a single table, with a row
// for every object number up to the highest one.
void writeFileEnd(PDFWriter& writer, PDFDictionary& trailer, std::int64_t headerOffset);

// Writes one section of cross references, without the "startxref" behind it. The section is a stream when the
// trailer's /Type is /XRef, otherwise a table. A stream becomes the object `number`, and `rows` must have a
// row for it.
PDFCORE_EXPORT void writeSection(PDFWriter& writer, PDFDictionary& trailer, const CrossReferenceRows& rows,
                                 unsigned size, unsigned number);

// Writes the end of an update: a section with the objects that were written behind the bytes of the source.
// The section is a stream when the trailer's /Type is /XRef, otherwise a table. A stream becomes the object
// `number`. `size` is one above the highest number in the file. `previous` is the offset of the source's
// newest section.
void writeUpdateEnd(PDFWriter& writer, PDFDictionary& trailer, std::int64_t headerOffset,
                    std::int64_t previous, unsigned size, unsigned number);

// Like writeUpdateEnd(), but writes the given rows, and leaves /Prev as it is in `trailer`. Without /Prev,
// readers ignore older sections. Rows of the kind 2 need a stream, because a table can't hold them.
void writeSectionEnd(PDFWriter& writer, PDFDictionary& trailer, std::int64_t headerOffset,
                     CrossReferenceRows rows, unsigned size, unsigned number);

}  // namespace PDF_Base
