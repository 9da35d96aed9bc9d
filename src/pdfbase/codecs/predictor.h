#pragma once

#include "pdfbase/codecs/filterOutput.h"
#include "pdfbase/codecs/filterTypes.h"

namespace PDF_Base {

// Whether the number stands for a predictor: 2 (TIFF), or 10 to 15 (PNG). All other numbers mean that there
// is no predictor.
constexpr bool isPredictor(int number) {
    return number == 2 || (number >= 10 && number <= 15);
}

// A predictor replaces each sample by its difference to neighbouring samples. This function turns the
// differences back into samples. An incomplete row at the end is dropped. When there is no complete row, or
// when a row can't be decoded, the function returns FILTER_DATA_ERROR, and the output is empty.
int FtCPredictDecode(ByteView data, const FilterContTD& parameters, FilterOutput& output);

}  // namespace PDF_Base
