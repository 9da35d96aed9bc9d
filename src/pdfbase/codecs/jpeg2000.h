#pragma once

#include "pdfbase/codecs/filterOutput.h"
#include "pdfbase/codecs/filterTypes.h"
#include "pdfbase/export.h"

namespace PDF_Base {

// Decodes JPEG 2000 data to samples of one byte, and encodes such samples as a JP2 file. The data to decode
// is a JP2 file or only its codestream. When it has three components, and the first of them has 16 bits, each
// decoded sample has two bytes, the lower byte first. Decoding notes the colour space in the parameters. Both
// functions return FILTER_JPX_ERROR for data that can't be used, for example when the number of components
// isn't 1, 3 or 4.
PDFCORE_EXPORT int FtCJpxDecode(ByteView input, FtCParamTD& parameters, FilterOutput& output);
PDFCORE_EXPORT int FtCJpxEncode(ByteView input, const FtCParamTD& parameters, FilterOutput& output);

}  // namespace PDF_Base
