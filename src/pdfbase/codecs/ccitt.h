#pragma once

#include "pdfbase/codecs/filterOutput.h"
#include "pdfbase/codecs/filterTypes.h"

namespace PDF_Base {

// Decodes fax data to rows with one bit for each pixel, and encodes such rows. `k` is 0 for Group 3 and below
// 0 for Group 4. Numbers above 0 stand for mixed coding, and give FILTER_NOT_SUPPORTED. When `rows` is 0, all
// rows of the data are decoded.
//
// Parts of a damaged picture that can't be read become white. When `rows` is 0, the picture ends where
// nothing more can be read. Decoding returns FILTER_DATA_ERROR when no row can be read. But for empty data,
// and when `columns` isn't positive, it returns FILTER_SUCCESS and no bytes. Encoding returns
// FILTER_DATA_ERROR when `columns` isn't positive, or when the input ends before the last row is complete.
int FtCCcittDecode(ByteView input, const FilterContTD& parameters, FilterOutput& output);
int FtCCcittEncode(ByteView input, const FilterContTD& parameters, FilterOutput& output);

}  // namespace PDF_Base
