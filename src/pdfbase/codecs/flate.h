#pragma once

#include "pdfbase/codecs/filterOutput.h"

namespace PDF_Base {

// FlateDecode over zlib. Both functions return a FILTER_RESULT. A stream that is cut short decodes to what it
// still holds; bytes behind its end are ignored.
int FtCFlateDecode(ByteView input, FilterOutput& output);
// `level` is a level of compression of zlib, 1 to 9; other numbers mean 9.
int FtCFlateEncode(ByteView input, int level, FilterOutput& output);

}  // namespace PDF_Base
