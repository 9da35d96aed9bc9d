#pragma once

#include "pdfbase/codecs/filterOutput.h"

namespace PDF_Base {

// Decodes and encodes the data of the filter RunLengthDecode. The data consists of pieces, and each piece
// begins with a byte N. When N is below 128, N + 1 plain bytes follow. When N is above 128, one byte follows,
// which is repeated 257 - N times. When N is 128, the data ends. Both functions always return FILTER_SUCCESS.
// Data that is cut short is decoded as far as possible.
int FtCRunLengthDecode(ByteView input, FilterOutput& output);
int FtCRunLengthEncode(ByteView input, FilterOutput& output);

}  // namespace PDF_Base
