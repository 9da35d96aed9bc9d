#pragma once

#include "pdfbase/codecs/filterOutput.h"

namespace PDF_Base {

// ASCIIHexDecode and ASCII85Decode. All functions return a FILTER_RESULT. When decoding fails, the output has
// the bytes that were decoded until then. ASCII85 data without an end mark is decoded completely, but the
// result is FILTER_ASCII85_ERROR.
int FtCAsciiHexDecode(ByteView input, FilterOutput& output);
int FtCAsciiHexEncode(ByteView input, FilterOutput& output);
int FtCAscii85Decode(ByteView input, FilterOutput& output);
int FtCAscii85Encode(ByteView input, FilterOutput& output, bool endMark);

}  // namespace PDF_Base
