#pragma once

#include "pdfbase/codecs/filterOutput.h"
#include "pdfbase/codecs/filterTypes.h"

namespace PDF_Base {

// Fax data to rows of one bit a pixel, and back. `k` 0 is Group 3, below 0 Group 4; mixed coding isn't
// supported. Without `rows` there are as many as the data holds.
//
// Damage costs as little of the picture as possible: what can't be read is white. FILTER_DATA_ERROR when no
// row can be read, or when the rows to encode are cut short.
int FtCCcittDecode(ByteView input, const FilterContTD& parameters, FilterOutput& output);
int FtCCcittEncode(ByteView input, const FilterContTD& parameters, FilterOutput& output);

}  // namespace PDF_Base
