#pragma once

#include <cstdint>
#include <map>
#include <string_view>

#include "pdfbase/object/dictionary.h"

namespace PDF_Base {

class PDFWriter;

// These functions write the end of a file: the places of its objects, and the trailer. Offsets count from the
// header, which stands `headerOffset` bytes behind the start of the output. The functions change `trailer`.

// The place of an object, in the terms of cross-reference streams.
struct CrossReferenceRow {
    int kind = 1;               // 0 free, 1 in the file, 2 in an object stream
    std::int64_t location = 0;  // offset, or number of the object stream
    unsigned last = 0;          // generation, or index in the object stream
};
using CrossReferenceRows = std::map<unsigned, CrossReferenceRow>;  // by object number

// Ends a whole file with one table of all numbers.
void writeFileEnd(PDFWriter& writer, PDFDictionary& trailer, std::int64_t headerOffset);

// Writes one section of a file that has several sections. The section takes the form of a stream when the
// trailer's /Type says so; the stream then becomes object `number`, for which there must be a row.
PDFCORE_EXPORT void writeSection(PDFWriter& writer, PDFDictionary& trailer, const CrossReferenceRows& rows,
                                 unsigned size, unsigned number);

// Ends an update, which has its objects behind the source's bytes. The new section takes the form of the
// source's newest one, a table or a stream; a stream becomes object `nextNumber`. `previous` is the offset of
// the source's newest section.
void writeUpdateEnd(PDFWriter& writer, PDFDictionary& trailer, std::int64_t headerOffset,
                    std::int64_t previous, unsigned nextNumber);

// Writes a section with these rows and the end of the file. The section refers to an older one only when the
// trailer has /Prev, and is a stream when the trailer's /Type says so. A table has no place for objects in
// object streams.
void writeSectionEnd(PDFWriter& writer, PDFDictionary& trailer, std::int64_t headerOffset,
                     CrossReferenceRows rows, unsigned nextNumber);

}  // namespace PDF_Base
