#pragma once

#include "pdfbase/codecs/jbig2/dataView.h"

namespace jbig2 {

// Small bitmaps of one size, each for a grey value.
struct PatternDictionary {
    std::vector<Bitmap> patterns;  // at least one

    static PatternDictionary decodeSegment(DataView data, Budget& budget);
};

// A grey picture, drawn with patterns on a grid that may be turned.
class HalftoneRegion {
public:
    // The segment of a region begins with the size of the region, its place on the page, and how it is drawn
    // there. `data` is the rest of the segment.
    static Bitmap decodeSegment(DataView data, std::int64_t width, std::int64_t height,
                                const PatternDictionary& dictionary, Budget& budget);
};

}  // namespace jbig2
