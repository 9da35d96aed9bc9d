/*
 * Builds Huffman tables and reads numbers with them. Codes of one length are consecutive, so a
 * table needs just the first code, the count and the first line of each length. Codes of up to 8
 * bits are also entered in a lookup table, which decoding tries before it goes through the longer
 * lengths. A custom table is read with the same bit reader, and its lines go through the same
 * constructor.
 */
#include "pdfbase/codecs/jbig2/huffman.h"

#include <algorithm>

#include "pdfbase/codecs/bigEndianField.h"

namespace jbig2 {

HuffmanTable::HuffmanTable(std::span<const HuffmanLine> lines) {
    for (const HuffmanLine& line : lines) {
        require(line.prefixLength <= longestPrefix && line.rangeLength <= 32);
        if (line.prefixLength > 0) {
            lines_.push_back(line);
            ++lengths_[static_cast<std::size_t>(line.prefixLength)].count;
        }
    }
    // The sort must be stable: lines with equal prefix lengths get their codes by position, so
    // swapping two of them would swap their meanings.
    std::stable_sort(lines_.begin(), lines_.end(), [](const HuffmanLine& one, const HuffmanLine& other) {
        return one.prefixLength < other.prefixLength;
    });
    std::uint64_t code = 0;
    std::uint32_t line = 0;
    for (int bits = 1; bits <= longestPrefix; ++bits) {
        // Prefix lengths 1, 2, 2 give the codes 0, 10 and 11: after the one code of length 1,
        // `code` is 1, and doubling it gives 2 as the first code of length 2.
        Length& length = lengths_[static_cast<std::size_t>(bits)];
        code *= 2;
        // When the shorter codes leave no room, there can't be any longer codes.
        require(length.count == 0 || code + length.count <= std::uint64_t{1} << bits);
        // When shorter codes fill the table, `code` is 2^32 at length 32 and becomes 0 here.
        // Nothing matches it, because the count is 0.
        length.firstCode = static_cast<std::uint32_t>(code);
        length.firstLine = line;
        for (std::uint32_t i = 0; i < length.count && bits <= quickBits; ++i) {
            // A short code fills each entry that begins with it. The 2-bit code 10 takes the 64
            // entries from 128 to 191, whatever the 6 bits behind it are.
            const auto first = static_cast<std::size_t>(code + i) << (quickBits - bits);
            std::fill_n(quick_.begin() + static_cast<std::ptrdiff_t>(first),
                        std::size_t{1} << (quickBits - bits), static_cast<std::uint16_t>(line + i + 1));
        }
        code = std::min(code + length.count, std::uint64_t{1} << bits);
        line += length.count;
    }
}

std::uint32_t HuffmanReader::readBits(int count) {
    if (count == 0) {
        return 0;
    }
    const std::uint32_t value = bits_.peek(count);
    bits_.skip(static_cast<std::size_t>(count));
    return value;
}

std::optional<std::int64_t> HuffmanReader::decodeHuffman(const HuffmanTable& table) {
    budget_.spendItems(1);
    const std::uint32_t ahead = bits_.peek(HuffmanTable::longestPrefix);
    const HuffmanLine* line = nullptr;
    if (const std::size_t found = table.quick_[ahead >> (32 - HuffmanTable::quickBits)]; found != 0) {
        line = &table.lines_[found - 1];
    }
    for (int bits = HuffmanTable::quickBits + 1; bits <= HuffmanTable::longestPrefix && line == nullptr;
         ++bits) {
        const HuffmanTable::Length& length = table.lengths_[static_cast<std::size_t>(bits)];
        const std::uint32_t code = ahead >> (32 - bits);
        // The first comparison keeps the unsigned subtraction from wrapping around. Shorter codes
        // have been ruled out by now, so a match is the whole prefix.
        if (code >= length.firstCode && code - length.firstCode < length.count) {
            line = &table.lines_[length.firstLine + code - length.firstCode];
        }
    }
    require(line != nullptr);
    // Just the prefix is skipped, although 32 bits were peeked, so that the range bits or the next
    // code come next.
    bits_.skip(static_cast<std::size_t>(line->prefixLength));
    if (line->kind == HuffmanLine::OUT_OF_BAND) {
        return {};
    }
    const std::int64_t rest = readBits(line->rangeLength);
    return line->kind == HuffmanLine::LOWER ? line->rangeLow - rest : line->rangeLow + rest;
}

ByteView HuffmanReader::takeBytes(std::uint64_t count) {
    // The position is a whole number of bytes only after this step, so it must come before the
    // data is cut.
    bits_.alignToByte();
    const ByteView rest = data_.subspan(bits_.bytePosition());
    require(count <= rest.size());
    bits_.skip(static_cast<std::size_t>(count) * 8);
    return rest.first(static_cast<std::size_t>(count));
}

SharedTable readCodeTable(ByteView data, Budget& budget) {
    std::size_t position = 0;
    std::uint64_t flags = 0, low = 0, high = 0;
    require(PDF_Base::readBigEndianField(data, position, 1, flags) &&
            PDF_Base::readBigEndianField(data, position, 4, low) &&
            PDF_Base::readBigEndianField(data, position, 4, high));
    const int prefixBits = static_cast<int>(flags >> 1 & 7) + 1;
    const int rangeBits = static_cast<int>(flags >> 4 & 7) + 1;
    const auto lowest = static_cast<std::int32_t>(low);
    const auto highest = static_cast<std::int32_t>(high);
    require(lowest <= highest);

    HuffmanReader reader(data.subspan(position), budget);
    std::vector<HuffmanLine> lines;
    const auto addLine = [&](std::int64_t rangeLow, HuffmanLine::Kind kind) {
        budget.spendItems(1);
        const auto prefixLength = static_cast<int>(reader.readBits(prefixBits));
        const int rangeLength = kind == HuffmanLine::NORMAL ? static_cast<int>(reader.readBits(rangeBits))
                                : kind == HuffmanLine::OUT_OF_BAND ? 0
                                                                   : 32;
        // The field can have up to 8 bits and so hold up to 255. The loop below shifts by this
        // length, so larger values must be refused first.
        require(rangeLength <= 32);
        lines.push_back({prefixLength, rangeLength, static_cast<std::int32_t>(rangeLow), kind});
    };
    // Each range starts where the one before ends. From 0 to 10 with range lengths of 3, the lines
    // start at 0 and 8, and the loop stops at 16. The 64-bit counter can pass the highest 32-bit
    // number without overflow.
    for (std::int64_t next = lowest; next < highest; next += std::int64_t{1} << lines.back().rangeLength) {
        addLine(next, HuffmanLine::NORMAL);
    }
    // The data holds the prefix lengths in this order, and among equal lengths it also decides the
    // codes.
    addLine(std::int64_t{lowest} - 1, HuffmanLine::LOWER);
    addLine(highest, HuffmanLine::UPPER);
    if ((flags & 1) != 0) {
        addLine(0, HuffmanLine::OUT_OF_BAND);
    }
    return std::make_shared<const HuffmanTable>(lines);
}

}  // namespace jbig2
