#include "pdfbase/codecs/jbig2/arithmeticDecoder.h"

namespace jbig2 {

namespace {

// The estimates that JBIG2 defines. After the more likely value was decoded, the estimate with the index
// `afterLikely` follows. After the less likely value, the one with the index `afterUnlikely` follows, and
// when `changesSides` is true, the less likely value becomes the more likely one.
constexpr struct {
    std::uint16_t unlikely;
    std::uint8_t afterLikely, afterUnlikely;
    bool changesSides;
} states[] = {
    {0x5601, 1, 1, true},    {0x3401, 2, 6, false},   {0x1801, 3, 9, false},   {0x0AC1, 4, 12, false},
    {0x0521, 5, 29, false},  {0x0221, 38, 33, false}, {0x5601, 7, 6, true},    {0x5401, 8, 14, false},
    {0x4801, 9, 14, false},  {0x3801, 10, 14, false}, {0x3001, 11, 17, false}, {0x2401, 12, 18, false},
    {0x1C01, 13, 20, false}, {0x1601, 29, 21, false}, {0x5601, 15, 14, true},  {0x5401, 16, 14, false},
    {0x5101, 17, 15, false}, {0x4801, 18, 16, false}, {0x3801, 19, 17, false}, {0x3401, 20, 18, false},
    {0x3001, 21, 19, false}, {0x2801, 22, 19, false}, {0x2401, 23, 20, false}, {0x2201, 24, 21, false},
    {0x1C01, 25, 22, false}, {0x1801, 26, 23, false}, {0x1601, 27, 24, false}, {0x1401, 28, 25, false},
    {0x1201, 29, 26, false}, {0x1101, 30, 27, false}, {0x0AC1, 31, 28, false}, {0x09C1, 32, 29, false},
    {0x08A1, 33, 30, false}, {0x0521, 34, 31, false}, {0x0441, 35, 32, false}, {0x02A1, 36, 33, false},
    {0x0221, 37, 34, false}, {0x0141, 38, 35, false}, {0x0111, 39, 36, false}, {0x0085, 40, 37, false},
    {0x0049, 41, 38, false}, {0x0025, 42, 39, false}, {0x0015, 43, 40, false}, {0x0009, 44, 41, false},
    {0x0005, 45, 42, false}, {0x0001, 45, 43, false}, {0x5601, 46, 46, false}};

constexpr std::array<Estimate, 94> estimatesOfBothSides() {
    std::array<Estimate, 94> all{};
    for (std::size_t i = 0; i < all.size(); ++i) {
        const auto& state = states[i / 2];
        const std::size_t side = i % 2;
        all[i].unlikely = std::uint32_t{state.unlikely} << 16;
        all[i].afterLikely = static_cast<Context>(state.afterLikely * 2 + side);
        all[i].afterUnlikely =
            static_cast<Context>(state.afterUnlikely * 2 + (state.changesSides ? 1 - side : side));
    }
    return all;
}

}  // namespace

constinit const std::array<Estimate, 94> estimates = estimatesOfBothSides();

void ArithDecoder::initDecoder() {
    byte_ = nextByte();
    byteBehind_ = nextByte();
    code_ = (byte_ ^ 0xFF) << 16;
    readByte();
    code_ <<= 7;
    bitsLeft_ -= 7;
    interval_ = half;
}

// `code_` holds the complement of the code, which saves a subtraction for the likelier values.
void ArithDecoder::readByte() {
    const bool isStuffed = byte_ == 0xFF;
    if (isStuffed && byteBehind_ > 0x8F) {
        bitsLeft_ = 8;  // a marker: the data has ended
        return;
    }
    byte_ = byteBehind_;
    byteBehind_ = nextByte();
    code_ += isStuffed ? 0xFE00 - (byte_ << 9) : 0xFF00 - (byte_ << 8);
    bitsLeft_ = isStuffed ? 7 : 8;
}

std::optional<std::int64_t> IntegerDecoder::decodeInteger(ArithDecoder& decoder) {
    constexpr struct {
        int bits;
        std::int64_t offset;
    } ranges[] = {{2, 0}, {4, 4}, {6, 20}, {8, 84}, {12, 340}, {32, 4436}};
    decoder.budget().spendItems(1);
    std::size_t previous = 1;
    const auto readBit = [&] {
        const unsigned bit = decoder.decodeBit(contexts_[previous]);
        previous = previous << 1 | bit;
        if (previous >= 512) {
            previous = (previous & 511) | 256;
        }
        return bit;
    };
    const bool isNegative = readBit() != 0;
    std::size_t range = 0;
    while (range < 5 && readBit() != 0) {
        ++range;
    }
    std::int64_t value = 0;
    for (int i = 0; i < ranges[range].bits; ++i) {
        value = value << 1 | readBit();
    }
    value += ranges[range].offset;
    if (isNegative && value == 0) {
        return {};
    }
    return isNegative ? -value : value;
}

std::uint32_t IdDecoder::decodeId(ArithDecoder& decoder) {
    decoder.budget().spendItems(1);
    std::size_t previous = 1;
    for (int i = 0; i < length_; ++i) {
        previous = previous << 1 | decoder.decodeBit(contexts_[previous]);
    }
    return static_cast<std::uint32_t>(previous - contexts_.size());
}

}  // namespace jbig2
