#include "pdfbase/codecs/jbig2/standardTables.h"

#include <array>

namespace jbig2 {

namespace {

constexpr HuffmanLine b1[] = {{1, 4, 0}, {2, 8, 16}, {3, 16, 272}, {3, 32, 65808, HuffmanLine::UPPER}};
constexpr HuffmanLine b2[] = {{1, 0, 0},
                              {2, 0, 1},
                              {3, 0, 2},
                              {4, 3, 3},
                              {5, 6, 11},
                              {6, 32, 75, HuffmanLine::UPPER},
                              {6, 0, 0, HuffmanLine::OUT_OF_BAND}};
constexpr HuffmanLine b3[] = {{8, 8, -256},
                              {1, 0, 0},
                              {2, 0, 1},
                              {3, 0, 2},
                              {4, 3, 3},
                              {5, 6, 11},
                              {8, 32, -257, HuffmanLine::LOWER},
                              {7, 32, 75, HuffmanLine::UPPER},
                              {6, 0, 0, HuffmanLine::OUT_OF_BAND}};
constexpr HuffmanLine b4[] = {{1, 0, 1}, {2, 0, 2},  {3, 0, 3},
                              {4, 3, 4}, {5, 6, 12}, {5, 32, 76, HuffmanLine::UPPER}};
constexpr HuffmanLine b5[] = {{7, 8, -255},
                              {1, 0, 1},
                              {2, 0, 2},
                              {3, 0, 3},
                              {4, 3, 4},
                              {5, 6, 12},
                              {7, 32, -256, HuffmanLine::LOWER},
                              {6, 32, 76, HuffmanLine::UPPER}};
constexpr HuffmanLine b6[] = {{5, 10, -2048},
                              {4, 9, -1024},
                              {4, 8, -512},
                              {4, 7, -256},
                              {5, 6, -128},
                              {5, 5, -64},
                              {4, 5, -32},
                              {2, 7, 0},
                              {3, 7, 128},
                              {3, 8, 256},
                              {4, 9, 512},
                              {4, 10, 1024},
                              {6, 32, -2049, HuffmanLine::LOWER},
                              {6, 32, 2048, HuffmanLine::UPPER}};
constexpr HuffmanLine b7[] = {{4, 9, -1024},
                              {3, 8, -512},
                              {4, 7, -256},
                              {5, 6, -128},
                              {5, 5, -64},
                              {4, 5, -32},
                              {4, 5, 0},
                              {5, 5, 32},
                              {5, 6, 64},
                              {4, 7, 128},
                              {3, 8, 256},
                              {3, 9, 512},
                              {3, 10, 1024},
                              {5, 32, -1025, HuffmanLine::LOWER},
                              {5, 32, 2048, HuffmanLine::UPPER}};
constexpr HuffmanLine b8[] = {{8, 3, -15},
                              {9, 1, -7},
                              {8, 1, -5},
                              {9, 0, -3},
                              {7, 0, -2},
                              {4, 0, -1},
                              {2, 1, 0},
                              {5, 0, 2},
                              {6, 0, 3},
                              {3, 4, 4},
                              {6, 1, 20},
                              {4, 4, 22},
                              {4, 5, 38},
                              {5, 6, 70},
                              {5, 7, 134},
                              {6, 7, 262},
                              {7, 8, 390},
                              {6, 10, 646},
                              {9, 32, -16, HuffmanLine::LOWER},
                              {9, 32, 1670, HuffmanLine::UPPER},
                              {2, 0, 0, HuffmanLine::OUT_OF_BAND}};
constexpr HuffmanLine b9[] = {{8, 4, -31},
                              {9, 2, -15},
                              {8, 2, -11},
                              {9, 1, -7},
                              {7, 1, -5},
                              {4, 1, -3},
                              {3, 1, -1},
                              {3, 1, 1},
                              {5, 1, 3},
                              {6, 1, 5},
                              {3, 5, 7},
                              {6, 2, 39},
                              {4, 5, 43},
                              {4, 6, 75},
                              {5, 7, 139},
                              {5, 8, 267},
                              {6, 8, 523},
                              {7, 9, 779},
                              {6, 11, 1291},
                              {9, 32, -32, HuffmanLine::LOWER},
                              {9, 32, 3339, HuffmanLine::UPPER},
                              {2, 0, 0, HuffmanLine::OUT_OF_BAND}};
constexpr HuffmanLine b10[] = {{7, 4, -21},
                               {8, 0, -5},
                               {7, 0, -4},
                               {5, 0, -3},
                               {2, 2, -2},
                               {5, 0, 2},
                               {6, 0, 3},
                               {7, 0, 4},
                               {8, 0, 5},
                               {2, 6, 6},
                               {5, 5, 70},
                               {6, 5, 102},
                               {6, 6, 134},
                               {6, 7, 198},
                               {6, 8, 326},
                               {6, 9, 582},
                               {6, 10, 1094},
                               {7, 11, 2118},
                               {8, 32, -22, HuffmanLine::LOWER},
                               {8, 32, 4166, HuffmanLine::UPPER},
                               {2, 0, 0, HuffmanLine::OUT_OF_BAND}};
constexpr HuffmanLine b11[] = {{1, 0, 1},
                               {2, 1, 2},
                               {4, 0, 4},
                               {4, 1, 5},
                               {5, 1, 7},
                               {5, 2, 9},
                               {6, 2, 13},
                               {7, 2, 17},
                               {7, 3, 21},
                               {7, 4, 29},
                               {7, 5, 45},
                               {7, 6, 77},
                               {7, 32, 141, HuffmanLine::UPPER}};
constexpr HuffmanLine b12[] = {{1, 0, 1},
                               {2, 0, 2},
                               {3, 1, 3},
                               {5, 0, 5},
                               {5, 1, 6},
                               {6, 1, 8},
                               {7, 0, 10},
                               {7, 1, 11},
                               {7, 2, 13},
                               {7, 3, 17},
                               {7, 4, 25},
                               {8, 5, 41},
                               {8, 32, 73, HuffmanLine::UPPER}};
constexpr HuffmanLine b13[] = {{1, 0, 1},
                               {3, 0, 2},
                               {4, 0, 3},
                               {5, 0, 4},
                               {4, 1, 5},
                               {3, 3, 7},
                               {6, 1, 15},
                               {6, 2, 17},
                               {6, 3, 21},
                               {6, 4, 29},
                               {6, 5, 45},
                               {7, 6, 77},
                               {7, 32, 141, HuffmanLine::UPPER}};
constexpr HuffmanLine b14[] = {{3, 0, -2}, {3, 0, -1}, {1, 0, 0}, {3, 0, 1}, {3, 0, 2}};
constexpr HuffmanLine b15[] = {{7, 4, -24},
                               {6, 2, -8},
                               {5, 1, -4},
                               {4, 0, -2},
                               {3, 0, -1},
                               {1, 0, 0},
                               {3, 0, 1},
                               {4, 0, 2},
                               {5, 1, 3},
                               {6, 2, 5},
                               {7, 4, 9},
                               {7, 32, -25, HuffmanLine::LOWER},
                               {7, 32, 25, HuffmanLine::UPPER}};

constexpr std::array<std::span<const HuffmanLine>, 15> lineSets = {b1, b2,  b3,  b4,  b5,  b6,  b7, b8,
                                                                   b9, b10, b11, b12, b13, b14, b15};

}  // namespace

std::span<const HuffmanLine> standardLines(int number) {
    return lineSets.at(static_cast<std::size_t>(number - 1));
}

const SharedTable& standardTable(int number) {
    static const auto& tables = *[] {
        auto* const built = new std::array<SharedTable, 15>;
        for (std::size_t i = 0; i < built->size(); ++i) {
            (*built)[i] = std::make_shared<const HuffmanTable>(lineSets[i]);
        }
        return built;
    }();
    return tables.at(static_cast<std::size_t>(number - 1));
}

}  // namespace jbig2
