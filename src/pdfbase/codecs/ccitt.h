#pragma once

#include "pdfbase/codecs/filterOutput.h"
#include "pdfbase/codecs/filterTypes.h"

namespace PDF_Base {

// Decodes fax data to rows with one bit for each pixel, and encodes such rows. `k` is 0 for Group 3 and below
// 0 for Group 4; mixed coding isn't supported. When `rows` is 0, all rows of the data are decoded.
//
// Parts of a damaged picture that can't be read become white. The result is FILTER_DATA_ERROR when no row can
// be read, or when the rows to encode are cut short.
int FtCCcittDecode(ByteView input, const FilterContTD& parameters, FilterOutput& output);
int FtCCcittEncode(ByteView input, const FilterContTD& parameters, FilterOutput& output);

}  // namespace PDF_Base
