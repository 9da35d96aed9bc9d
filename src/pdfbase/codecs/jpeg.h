#pragma once

#include "pdfbase/codecs/filterOutput.h"
#include "pdfbase/codecs/filterTypes.h"
#include "pdfbase/export.h"

namespace PDF_Base {

// Decodes JPEG data to samples of one byte, with the components of a pixel side by side, and encodes such
// samples. Decoding notes the colour space and an estimate of the quality in the parameters; encoding takes
// size, number of colours, colour space and quality from them. Both functions return FILTER_JPEG_ERROR when
// libjpeg refuses the data. Encoding also returns this error when the input doesn't hold the samples that the
// parameters describe.
PDFCORE_EXPORT int FtCDctDecode(ByteView input, FtCParamTD& parameters, FilterOutput& output);
PDFCORE_EXPORT int FtCDctEncode(ByteView input, const FtCParamTD& parameters, FilterOutput& output);

}  // namespace PDF_Base
