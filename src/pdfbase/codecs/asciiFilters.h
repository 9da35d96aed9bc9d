#pragma once

#include "pdfbase/codecs/filterOutput.h"

namespace PDF_Base {

// ASCIIHexDecode and ASCII85Decode. All functions return a FILTER_RESULT. A failing decoder leaves the bytes
// in front of the fault in the output; ASCII85 data without its end mark counts as a fault, though all of it
// is decoded.
int FtCAsciiHexDecode(ByteView input, FilterOutput& output);
int FtCAsciiHexEncode(ByteView input, FilterOutput& output);
int FtCAscii85Decode(ByteView input, FilterOutput& output);
int FtCAscii85Encode(ByteView input, FilterOutput& output, bool endMark);

}  // namespace PDF_Base
