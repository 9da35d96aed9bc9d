#pragma once

#include "pdfbase/codecs/filterOutput.h"
#include "pdfbase/codecs/filterTypes.h"

namespace PDF_Base {

// Whether the number stands for a predictor: 2 (TIFF), or 10 to 15 (PNG). All other numbers mean that the
// data wasn't predicted.
constexpr bool isPredictor(int number) {
    return number == 2 || (number >= 10 && number <= 15);
}

// Turns decoded differences back into samples, by the predictor, columns, rows, colours and bits of the
// parameters. A partial row at the end is dropped. Data that cannot be undone, or holds no whole row, gives
// FILTER_DATA_ERROR and no output.
int FtCPredictDecode(ByteView data, const FilterContTD& parameters, FilterOutput& output);

}  // namespace PDF_Base
