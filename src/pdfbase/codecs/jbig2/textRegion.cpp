#include "pdfbase/codecs/jbig2/textRegion.h"

namespace jbig2 {

namespace {

// Reads the lengths of the symbols' codes, and makes the table from them. The lengths are in Huffman coding,
// too.
SharedTable readSymbolCodes(HuffmanReader& reader, std::size_t symbols, Budget& budget) {
    constexpr int runCodes = 35;
    constexpr int repeatBefore = 32, fewZeros = 33, manyZeros = 34;
    std::array<HuffmanLine, runCodes> runs;
    for (int i = 0; i < runCodes; ++i) {
        runs[static_cast<std::size_t>(i)] = {static_cast<int>(reader.readBits(4)), 0, i};
    }
    const HuffmanTable runTable(runs);
    budget.requireItems(symbols);
    std::vector<HuffmanLine> lines;
    while (lines.size() < symbols) {
        const auto code = static_cast<int>(reader.decodeHuffman(runTable).value());
        int length = code;
        std::uint32_t count = 1;
        if (code == repeatBefore) {
            require(!lines.empty());
            length = lines.back().prefixLength;
            count = reader.readBits(2) + 3;
        } else if (code == fewZeros) {
            length = 0;
            count = reader.readBits(3) + 3;
        } else if (code == manyZeros) {
            length = 0;
            count = reader.readBits(7) + 11;
        }
        for (; count > 0 && lines.size() < symbols; --count) {
            lines.push_back({length, 0, static_cast<std::int32_t>(lines.size())});
        }
    }
    reader.alignToByte();
    return std::make_shared<const HuffmanTable>(lines);
}

// Draws symbols at their places. The symbols of a strip follow each other along the axis S, and the strips
// follow each other along the axis T. S is x and T is y; in a transposed region, S is y and T is x.
class Placement {
public:
    explicit Placement(const TextRegionParams& parameters) : parameters_(parameters) {
        const Corner corner = parameters.corner;
        isRight_ = corner == Corner::BOTTOM_RIGHT || corner == Corner::TOP_RIGHT;
        isBottom_ = corner == Corner::BOTTOM_LEFT || corner == Corner::BOTTOM_RIGHT;
    }

    void draw(Bitmap& region, const Bitmap& symbol, std::int64_t& s, std::int64_t t) const {
        const bool transposed = parameters_.isTransposed;
        const std::int64_t advance = (transposed ? symbol.height() : symbol.width()) - std::int64_t{1};
        const bool advancesFirst = transposed ? isBottom_ : isRight_;
        s += advancesFirst ? advance : 0;
        const std::int64_t x = (transposed ? t : s) - (isRight_ ? symbol.width() - std::int64_t{1} : 0);
        const std::int64_t y = (transposed ? s : t) - (isBottom_ ? symbol.height() - std::int64_t{1} : 0);
        region.combine(symbol, x, y, parameters_.combination);
        s += advancesFirst ? 0 : advance;
    }

private:
    const TextRegionParams& parameters_;
    bool isRight_ = false;
    bool isBottom_ = false;
};

Bitmap refined(const Bitmap& symbol, const TextRegionParams& parameters, EntropyReader& reader,
               TextRegionCoders& coders) {
    const std::int64_t addedWidth = reader.read(coders.addedWidth);
    const std::int64_t addedHeight = reader.read(coders.addedHeight);
    const std::int64_t shiftX = reader.read(coders.shiftX);
    const std::int64_t shiftY = reader.read(coders.shiftY);
    RefinementParams refinement;
    refinement.width = symbol.width() + addedWidth;
    refinement.height = symbol.height() + addedHeight;
    refinement.contextTemplate = parameters.refinementTemplate;
    refinement.adaptive = parameters.refinementAdaptive;
    refinement.reference = symbol;
    refinement.shiftX = (addedWidth >> 1) + shiftX;
    refinement.shiftY = (addedHeight >> 1) + shiftY;
    return reader.readRefinement(refinement, coders.refinementSize, coders.refinement);
}

}  // namespace

Bitmap TextRegion::decode(const TextRegionParams& parameters, std::span<const Bitmap> symbols,
                          EntropyReader& reader, TextRegionCoders& coders) {
    Bitmap region(reader.budget(), parameters.width, parameters.height, parameters.isBlack);
    const Placement placement(parameters);
    const std::int64_t stripHeight = std::int64_t{1} << parameters.stripBits;
    std::int64_t strip = -reader.read(coders.stripDistance) * stripHeight;
    std::int64_t firstS = 0;
    std::uint32_t done = 0;
    while (done < parameters.instances) {
        strip += reader.read(coders.stripDistance) * stripHeight;
        firstS += reader.read(coders.first);
        std::int64_t s = firstS;
        while (true) {
            std::int64_t t = strip;
            if (parameters.stripBits > 0) {
                t += reader.isHuffman() ? reader.huffman().readBits(parameters.stripBits)
                                        : reader.read(coders.placeInStrip);
            }
            const std::uint64_t id = coders.ids.read(reader);
            require(id < symbols.size());
            const Bitmap& symbol = symbols[static_cast<std::size_t>(id)];
            const bool isRefined =
                parameters.refines &&
                (reader.isHuffman() ? reader.huffman().readBits(1) != 0 : reader.read(coders.isRefined) != 0);
            placement.draw(region, isRefined ? refined(symbol, parameters, reader, coders) : symbol, s, t);
            ++done;
            // The mark for the end of the strip also follows the last symbol of the region, so it is read in
            // any case.
            const std::optional<std::int64_t> distance = reader.readOrEnd(coders.distance);
            if (!distance || done >= parameters.instances) {
                break;
            }
            s += *distance + parameters.spacing;
        }
    }
    return region;
}

Bitmap TextRegion::decodeSegment(DataView data, std::int64_t width, std::int64_t height,
                                 std::span<const Bitmap> symbols, std::vector<SharedTable> tables,
                                 Budget& budget) {
    const std::uint32_t flags = data.next(2);
    const bool isHuffman = (flags & 1) != 0;
    TextRegionParams parameters;
    parameters.width = width;
    parameters.height = height;
    parameters.refines = (flags >> 1 & 1) != 0;
    parameters.stripBits = static_cast<int>(flags >> 2 & 3);
    parameters.corner = static_cast<Corner>(flags >> 4 & 3);
    parameters.isTransposed = (flags >> 6 & 1) != 0;
    parameters.combination = operatorOf(static_cast<int>(flags >> 7 & 3));
    parameters.isBlack = (flags >> 9 & 1) != 0;
    parameters.spacing = static_cast<int>(flags >> 10 & 31);
    parameters.spacing -= parameters.spacing >= 16 ? 32 : 0;
    parameters.refinementTemplate = static_cast<int>(flags >> 15 & 1);

    const std::uint32_t choices = isHuffman ? data.next(2) : 0;
    if (parameters.refines && parameters.refinementTemplate == 0) {
        data.readOffsets(parameters.refinementAdaptive, 2);
    }
    parameters.instances = data.next(4);
    budget.requireItems(parameters.instances);

    EntropyReader reader(isHuffman, data.rest(), budget);
    TextRegionCoders coders(isHuffman ? SymbolIds(readSymbolCodes(reader.huffman(), symbols.size(), budget))
                                      : SymbolIds(bitsFor(symbols.size()), reader));
    if (isHuffman) {
        TableChoice choice(std::move(tables));
        coders.first.table = choice.choose(choices & 3, {6, 7});
        coders.distance.table = choice.choose(choices >> 2 & 3, {8, 9, 10});
        coders.stripDistance.table = choice.choose(choices >> 4 & 3, {11, 12, 13});
        coders.addedWidth.table = choice.choose(choices >> 6 & 3, {14, 15});
        coders.addedHeight.table = choice.choose(choices >> 8 & 3, {14, 15});
        coders.shiftX.table = choice.choose(choices >> 10 & 3, {14, 15});
        coders.shiftY.table = choice.choose(choices >> 12 & 3, {14, 15});
        coders.refinementSize.table = choice.choose(choices >> 14 & 1, {1}, 1);
    }
    if (parameters.refines) {
        coders.refinement = RefinementRegion::newContexts(parameters.refinementTemplate, budget);
    }
    return decode(parameters, symbols, reader, coders);
}

}  // namespace jbig2
