#pragma once

#include "pdfbase/codecs/filterOutput.h"

namespace PDF_Base {

// FlateDecode over zlib. Both functions return a FILTER_RESULT. When a stream is cut short, the part that is
// there is decoded. Bytes behind the end of a stream are ignored.
int FtCFlateDecode(ByteView input, FilterOutput& output);
// `level` is a level of compression of zlib, 1 to 9; other numbers mean 9.
int FtCFlateEncode(ByteView input, int level, FilterOutput& output);

}  // namespace PDF_Base
