/*
 * Draws grey pictures by placing small patterns on a grid. The dictionary is decoded as one wide
 * bitmap and cut into patterns of equal size. For a region, the code reads the grid, then a value
 * for each cell, one bit plane at a time, and draws the pattern with that index at the cell's
 * place. The number of patterns decides how many planes are read, so a region must be decoded with
 * the dictionary it was coded for. The header fields have to be taken in order before the rest of
 * the data goes to a decoder.
 */
#include "pdfbase/codecs/jbig2/halftoneRegion.h"

#include <algorithm>

#include "pdfbase/codecs/jbig2/entropyReader.h"

namespace jbig2 {

namespace {

struct Grid {
    std::uint32_t columns = 0;
    std::uint32_t rows = 0;
    std::int64_t x = 0;  // `x`, `y` and both steps are in 1/256 of a pixel
    std::int64_t y = 0;
    std::int64_t stepX = 0;
    std::int64_t stepY = 0;

    std::int64_t xOf(std::int64_t column, std::int64_t row) const {
        // One step along a row and one step down a column are at right angles. With x = y = 0,
        // stepX = 1024 and stepY = 256, column 1 of row 0 lies at (4, -1), and column 0 of row 1
        // at (1, 4). The products need 64 bits, and the shift rounds down for negative places too.
        return (x + row * stepY + column * stepX) >> 8;
    }
    std::int64_t yOf(std::int64_t column, std::int64_t row) const {
        return (y + row * stepX - column * stepY) >> 8;
    }
};

// The cells whose patterns lie wholly outside of the region.
Bitmap cellsToSkip(const Grid& grid, const Bitmap& region, const Bitmap& pattern, Budget& budget) {
    Bitmap skip(budget, grid.columns, grid.rows);
    for (std::int32_t row = 0; row < skip.height(); ++row) {
        for (std::int32_t column = 0; column < skip.width(); ++column) {
            const std::int64_t x = grid.xOf(column, row);
            const std::int64_t y = grid.yOf(column, row);
            // A pattern 8 pixels wide at x = -8 ends at column -1 and is skipped. At x = -7 its
            // last column is still visible.
            if (x + pattern.width() <= 0 || x >= region.width() || y + pattern.height() <= 0 ||
                y >= region.height()) {
                skip.setBlack(column, row);
            }
        }
    }
    return skip;
}

// Reads the grey values of all cells. Each bit of the values has a bitmap of its own, the highest bit first.
// Each bitmap is coded by its differences to the bitmap before.
std::vector<std::uint32_t> readValues(ByteView data, bool isFax, GenericParams parameters, int planes,
                                      Budget& budget) {
    std::vector<std::uint32_t> values(static_cast<std::size_t>(parameters.width * parameters.height));
    // In arithmetic coding, one decoder and one set of contexts serve all planes, because the data
    // runs on from plane to plane without a new start.
    std::optional<ArithDecoder> decoder;
    Contexts contexts;
    if (!isFax) {
        decoder.emplace(data, budget);
        contexts = GenericRegion::newContexts(parameters.contextTemplate, budget);
    }
    for (int i = 0; i < planes; ++i) {
        std::size_t used = 0;
        const Bitmap plane =
            isFax ? GenericRegion::decodeFax(parameters.width, parameters.height, data, budget, &used)
                  : GenericRegion::decode(parameters, *decoder, contexts);
        // A fax plane begins at the byte where the one before it ended. In arithmetic coding
        // `used` stays 0, and the decoder keeps its own position.
        data = data.subspan(used);
        budget.spend(values.size());
        std::size_t cell = 0;
        for (std::int32_t y = 0; y < plane.height(); ++y) {
            for (std::int32_t x = 0; x < plane.width(); ++x, ++cell) {
                // The lowest bit so far is the decoded bit of the plane before, so XOR undoes the
                // differences. Plane bits 1, 1, 0 make the value 1, then 2, then 4.
                values[cell] = values[cell] << 1 | ((values[cell] & 1) ^ plane.at(x, y));
            }
        }
    }
    return values;
}

}  // namespace

PatternDictionary PatternDictionary::decodeSegment(DataView data, Budget& budget) {
    const std::uint32_t flags = data.next(1);
    const auto width = static_cast<int>(data.next(1));
    const auto height = static_cast<int>(data.next(1));
    // The field holds the highest index, so there is at least one pattern, which the region
    // decoder relies on. The sum is made in 64 bits so that the largest field value can't wrap to
    // 0.
    const std::int64_t count = std::int64_t{data.next(4)} + 1;
    require(width > 0 && height > 0);
    budget.requireItems(static_cast<std::uint64_t>(count));

    GenericParams parameters;
    parameters.width = count * width;
    parameters.height = height;
    parameters.contextTemplate = static_cast<int>(flags >> 1 & 3);
    // The first adaptive pixel is the same place in the pattern to the left, since the patterns
    // stand side by side in one bitmap.
    parameters.adaptive = {{{-width, 0}, {-3, -1}, {2, -2}, {-2, -2}}};
    Bitmap all;
    if ((flags & 1) != 0) {
        all = GenericRegion::decodeFax(parameters.width, parameters.height, data.rest(), budget);
    } else {
        ArithDecoder decoder(data.rest(), budget);
        Contexts contexts = GenericRegion::newContexts(parameters.contextTemplate, budget);
        all = GenericRegion::decode(parameters, decoder, contexts);
    }
    PatternDictionary dictionary;
    for (std::int64_t i = 0; i < count; ++i) {
        budget.spendItems(1);
        dictionary.patterns.push_back(all.part(budget, i * width, 0, width, height));
    }
    return dictionary;
}

Bitmap HalftoneRegion::decodeSegment(DataView data, std::int64_t width, std::int64_t height,
                                     const PatternDictionary& dictionary, Budget& budget) {
    const std::uint32_t flags = data.next(1);
    Grid grid;
    grid.columns = data.next(4);
    grid.rows = data.next(4);
    grid.x = data.nextSigned();
    grid.y = data.nextSigned();
    grid.stepX = data.next(2);
    grid.stepY = data.next(2);
    const std::vector<Bitmap>& patterns = dictionary.patterns;
    Bitmap region(budget, width, height, (flags >> 7 & 1) != 0);
    const std::uint64_t cells = std::uint64_t{grid.columns} * grid.rows;
    if (cells == 0) {
        return region;
    }
    budget.spendItems(cells);

    GenericParams parameters;
    parameters.width = grid.columns;
    parameters.height = grid.rows;
    parameters.contextTemplate = static_cast<int>(flags >> 1 & 3);
    parameters.adaptive = usualAdaptive(parameters.contextTemplate);
    // Declared outside of the `if` because `parameters` keeps a pointer to it until the values are
    // read. Skipped cells have no code in arithmetic coding, so a wrong cell here would shift the
    // meaning of the data that follows.
    Bitmap skip;
    if ((flags >> 3 & 1) != 0) {
        skip = cellsToSkip(grid, region, patterns.front(), budget);
        parameters.skip = &skip;
    }
    // 17 patterns need 5 planes, whose values can reach 31, so the loop below limits them to 16,
    // the last index. A single pattern needs no planes, and all values stay 0.
    const std::vector<std::uint32_t> values =
        readValues(data.rest(), (flags & 1) != 0, parameters, bitsFor(patterns.size()), budget);

    const Operator combination = operatorOf(static_cast<int>(flags >> 4 & 7));
    std::size_t cell = 0;
    for (std::uint32_t row = 0; row < grid.rows; ++row) {
        for (std::uint32_t column = 0; column < grid.columns; ++column, ++cell) {
            // Skipped cells need no test: they lie outside of the region, where nothing is drawn.
            const std::size_t value = std::min<std::size_t>(values[cell], patterns.size() - 1);
            region.combine(patterns[value], grid.xOf(column, row), grid.yOf(column, row), combination);
        }
    }
    return region;
}

}  // namespace jbig2
