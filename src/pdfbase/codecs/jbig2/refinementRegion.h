#pragma once

#include "pdfbase/codecs/jbig2/genericRegion.h"

namespace jbig2 {

struct RefinementParams {
    std::int64_t width = 0;
    std::int64_t height = 0;
    int contextTemplate = 0;  // 0 or 1
    Bitmap reference;
    std::int64_t shiftX = 0;  // the place of the reference in the new bitmap
    std::int64_t shiftY = 0;
    // Whether the data may leave out pixels in some of the rows. In such a row, a pixel is left out when the
    // reference has only one colour at and around its place. The pixel then gets this colour.
    bool typicalRows = false;
    // The places of the adaptive pixels (see GenericParams): the first is in the new bitmap, the second in
    // the reference. Only template 0 has such pixels.
    std::array<Offset, 2> adaptive{{{-1, -1}, {-1, -1}}};
};

// A bitmap that is coded by its differences to another bitmap, the reference.
class RefinementRegion {
public:
    static Contexts newContexts(int contextTemplate, Budget& budget);
    static Bitmap decode(const RefinementParams& parameters, ArithDecoder& decoder, Contexts& contexts);
};

}  // namespace jbig2
