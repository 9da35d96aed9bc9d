#pragma once

#include "pdfbase/codecs/filterOutput.h"

namespace PDF_Base {

// RunLengthDecode: behind a length byte N below 128 stand N + 1 plain bytes; behind an N above 128 stands one
// byte that is repeated 257 - N times; 128 ends the data. Both functions return a FILTER_RESULT.
int FtCRunLengthDecode(ByteView input, FilterOutput& output);
int FtCRunLengthEncode(ByteView input, FilterOutput& output);

}  // namespace PDF_Base
