#pragma once

#include "pdfbase/codecs/jbig2/dataView.h"
#include "pdfbase/codecs/jbig2/entropyReader.h"

namespace jbig2 {

// Which corner of each symbol lies at the place that the data gives.
enum class Corner { BOTTOM_LEFT, TOP_LEFT, BOTTOM_RIGHT, TOP_RIGHT };

struct TextRegionParams {
    std::int64_t width = 0;
    std::int64_t height = 0;
    std::uint32_t instances = 0;
    bool refines = false;
    int refinementTemplate = 0;
    std::array<Offset, 2> refinementAdaptive{};
    int stripBits = 0;  // how many bits tell the place of a symbol within its strip
    Corner corner = Corner::TOP_LEFT;
    bool isTransposed = false;
    Operator combination = Operator::OR;
    bool isBlack = false;
    int spacing = 0;  // added to each distance between two symbols
};

// The decoders for the numbers in the data of a text region. In arithmetic coding, they learn from what they
// have read. So a dictionary whose symbols are made of other symbols uses the same decoders for all its
// symbols.
struct TextRegionCoders {
    explicit TextRegionCoders(SymbolIds symbolIds) : ids(std::move(symbolIds)) {}

    SymbolIds ids;
    Number stripDistance, first, distance, placeInStrip;
    Number isRefined, addedWidth, addedHeight, shiftX, shiftY, refinementSize;
    Contexts refinement;
};

// A bitmap on which symbols are drawn, strip by strip.
class TextRegion {
public:
    static Bitmap decode(const TextRegionParams& parameters, std::span<const Bitmap> symbols,
                         EntropyReader& reader, TextRegionCoders& coders);
    // Decodes a segment. A segment begins with the size and the place of its region, and `data` is what
    // follows them. `tables` holds the code tables that the segment refers to.
    static Bitmap decodeSegment(DataView data, std::int64_t width, std::int64_t height,
                                std::span<const Bitmap> symbols, std::vector<SharedTable> tables,
                                Budget& budget);
};

}  // namespace jbig2
