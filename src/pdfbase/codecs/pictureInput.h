#pragma once

#include "pdfbase/codecs/filterOutput.h"
#include "pdfbase/codecs/filterTypes.h"

namespace PDF_Base {

// Whether the picture has samples of one byte, and `samples` holds all of them.
inline bool holdsPicture(ByteView samples, const FilterContTD& picture) {
    const bool isOfBytes = picture.bitsPerComponent == 0 || picture.bitsPerComponent == 8;
    return isOfBytes && picture.columns > 0 && picture.rows > 0 && picture.colors > 0 &&
           samples.size() / static_cast<std::size_t>(picture.columns) /
                   static_cast<std::size_t>(picture.rows) >=
               static_cast<std::size_t>(picture.colors);
}

}  // namespace PDF_Base
