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
    bool typicalRows = false;  // pixels in the midst of equal ones may be left out
    // The adaptive pixels of template 0: one in the new bitmap, one in the reference.
    std::array<Offset, 2> adaptive{{{-1, -1}, {-1, -1}}};
};

// A bitmap coded by its differences to another one.
class RefinementRegion {
public:
    static Contexts newContexts(int contextTemplate, Budget& budget);
    static Bitmap decode(const RefinementParams& parameters, ArithDecoder& decoder, Contexts& contexts);
};

}  // namespace jbig2
