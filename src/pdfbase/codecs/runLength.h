#pragma once

#include "pdfbase/codecs/filterOutput.h"

namespace PDF_Base {

// RunLengthDecode: a length byte below 128 announces that many bytes and one more, a length byte above 128
// one byte that is repeated; 128 ends the data. Both functions return a FILTER_RESULT.
int FtCRunLengthDecode(ByteView input, FilterOutput& output);
int FtCRunLengthEncode(ByteView input, FilterOutput& output);

}  // namespace PDF_Base
