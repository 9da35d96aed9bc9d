#pragma once

#include "pdfbase/codecs/filterOutput.h"

namespace PDF_Base {

// Decodes and encodes the data of the filter FlateDecode. Both functions return a FILTER_RESULT. Data that is
// cut short is decoded as far as possible, and this counts as success. Bytes behind the end of the compressed
// data are ignored.
int FtCFlateDecode(ByteView input, FilterOutput& output);
// `level` is a level of compression of zlib, 1 to 9; other numbers mean 9.
int FtCFlateEncode(ByteView input, int level, FilterOutput& output);

}  // namespace PDF_Base
