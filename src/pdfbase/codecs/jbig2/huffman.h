#pragma once

#include <array>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "pdfbase/codecs/bitReader.h"
#include "pdfbase/codecs/jbig2/budget.h"
#include "pdfbase/export.h"

namespace jbig2 {

using PDF_Base::ByteView;

// A line of a Huffman table: a range of numbers whose codes begin with the same prefix. The `rangeLength`
// bits behind the prefix say which number of the range is meant.
struct HuffmanLine {
    enum Kind : std::uint8_t { NORMAL, LOWER, UPPER, OUT_OF_BAND };

    int prefixLength = 0;  // 0 when the line has no code
    int rangeLength = 0;
    std::int32_t rangeLow = 0;  // for LOWER: the highest number of a range that goes down
    Kind kind = NORMAL;
};

// A Huffman table. It makes the prefixes from their lengths: shorter prefixes come first, and prefixes of the
// same length are in the order of the lines.
class PDFCORE_EXPORT HuffmanTable {
public:
    explicit HuffmanTable(std::span<const HuffmanLine> lines);

private:
    friend class PDFCORE_EXPORT HuffmanReader;
    static constexpr int longestPrefix = 32;
    static constexpr int quickBits = 8;

    struct Length {
        std::uint32_t firstCode = 0;
        std::uint32_t count = 0;
        std::uint32_t firstLine = 0;
    };
    std::vector<HuffmanLine> lines_;  // the lines that have codes, in the order of the codes
    std::array<Length, longestPrefix + 1> lengths_{};
    // Tells which line the next `quickBits` bits of the data belong to: the line's index in `lines_` plus 1.
    // 0 means that the line has a longer prefix, or that there is no such line.
    std::array<std::uint16_t, 1 << quickBits> quick_{};
};
using SharedTable = std::shared_ptr<const HuffmanTable>;

// Reads bits, and numbers in Huffman coding. Bits behind the end of the data are read as zeros.
class HuffmanReader {
public:
    HuffmanReader(ByteView data, Budget& budget) : data_(data), bits_(data), budget_(budget) {}

    std::uint32_t readBits(int count);
    // Returns no value for the code "out-of-band", which marks the end of a list.
    std::optional<std::int64_t> decodeHuffman(const HuffmanTable& table);

    // Takes `count` bytes, from the next whole byte on. Throws JBIG2_BAD_DATA when fewer bytes are left.
    ByteView takeBytes(std::uint64_t count);
    void alignToByte() { bits_.alignToByte(); }

private:
    ByteView data_;
    PDF_Base::BitReader bits_;
    Budget& budget_;
};

// The table in a code table segment.
PDFCORE_EXPORT SharedTable readCodeTable(ByteView data, Budget& budget);

}  // namespace jbig2
