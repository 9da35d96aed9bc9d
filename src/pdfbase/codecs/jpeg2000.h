#pragma once

#include "pdfbase/codecs/filterOutput.h"
#include "pdfbase/codecs/filterTypes.h"
#include "pdfbase/export.h"

namespace PDF_Base {

// JPEG 2000 data, a JP2 file or only its codestream, to samples of one byte and back; encoding writes JP2.
// Three components of 16 bits give two bytes each, the lower one first. Decoding notes the colour space in
// the parameters. FILTER_JPX_ERROR for data that OpenJPEG refuses, and for other numbers of components than
// 1, 3 and 4.
PDFCORE_EXPORT int FtCJpxDecode(ByteView input, FtCParamTD& parameters, FilterOutput& output);
PDFCORE_EXPORT int FtCJpxEncode(ByteView input, const FtCParamTD& parameters, FilterOutput& output);

}  // namespace PDF_Base
