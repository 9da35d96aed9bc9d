#include "pdfbase/codecs/jbig2/bitmap.h"

#include <algorithm>
#include <limits>

namespace jbig2 {

namespace {

constexpr std::int64_t largestSide = std::numeric_limits<std::int32_t>::max();

// A row whose dots can be read eight at a time, beginning at any dot.
struct ShiftedRow {
    const std::uint8_t* bytes;
    std::int64_t size;

    unsigned byte(std::int64_t index) const { return index >= 0 && index < size ? bytes[index] : 0U; }
    unsigned from(std::int64_t bit) const {
        const std::int64_t index = bit >> 3;
        return (byte(index) << 8 | byte(index + 1)) >> (8 - (bit & 7)) & 0xFF;
    }
};

template <Operator With>
unsigned combined(unsigned target, unsigned source, unsigned mask) {
    switch (With) {
        case Operator::OR:
            return target | (source & mask);
        case Operator::AND:
            return target & (source | ~mask);
        case Operator::XOR:
            return target ^ (source & mask);
        case Operator::XNOR:
            return (target & ~mask) | (~(target ^ source) & mask);
        case Operator::REPLACE:
            return (target & ~mask) | (source & mask);
    }
}

// Combines the columns from `begin` to `end` - 1 of a row with the source, whose first dot lies in column
// `x`.
template <Operator With>
void combineRow(std::uint8_t* target, ShiftedRow source, std::int64_t x, std::int64_t begin,
                std::int64_t end) {
    const std::int64_t last = (end - 1) / 8;
    const unsigned toEnd = 0xFFU << (7 - (end - 1) % 8) & 0xFF;
    unsigned mask = 0xFFU >> begin % 8;
    for (std::int64_t i = begin / 8; i <= last; ++i) {
        if (i == last) {
            mask &= toEnd;
        }
        target[i] = static_cast<std::uint8_t>(combined<With>(target[i], source.from(i * 8 - x), mask));
        mask = 0xFF;
    }
}

constexpr decltype(&combineRow<Operator::OR>) rowCombiners[] = {
    combineRow<Operator::OR>, combineRow<Operator::AND>, combineRow<Operator::XOR>,
    combineRow<Operator::XNOR>, combineRow<Operator::REPLACE>};

}  // namespace

Bitmap::Bitmap(Budget& budget, std::int64_t width, std::int64_t height, bool black) {
    require(width >= 0 && width <= largestSide && height >= 0 && height <= largestSide);
    width_ = static_cast<std::int32_t>(width);
    stride_ = (static_cast<std::size_t>(width) + 7) / 8;
    store_ = std::make_shared<Store>(budget);
    setHeight(height, black);
}

void Bitmap::setHeight(std::int64_t height, bool black) {
    require(height >= 0 && height <= largestSide);
    const std::int32_t before = height_;
    if (height > before) {
        const std::uint64_t added = static_cast<std::uint64_t>(height - before) * stride_;
        store_->held.add(added);
        store_->held.budget().spend(added / 8);
    }
    store_->bytes.resize(static_cast<std::size_t>(height) * stride_);
    height_ = static_cast<std::int32_t>(height);
    if (black && height > before) {
        blacken(before);
    }
}

void Bitmap::blacken(std::int32_t from) {
    if (stride_ == 0) {
        return;
    }
    std::fill(store_->bytes.begin() + (row(from) - row(0)), store_->bytes.end(), std::uint8_t{0xFF});
    for (std::int32_t y = from; y < height_ && width_ % 8 != 0; ++y) {
        row(y)[stride_ - 1] = static_cast<std::uint8_t>(0xFF << (8 - width_ % 8));
    }
}

void Bitmap::combine(const Bitmap& source, std::int64_t x, std::int64_t y, Operator with) {
    const std::int64_t left = std::max<std::int64_t>(x, 0);
    const std::int64_t right = std::min<std::int64_t>(x + source.width_, width_);
    const std::int64_t top = std::max<std::int64_t>(y, 0);
    const std::int64_t bottom = std::min<std::int64_t>(y + source.height_, height_);
    if (left >= right || top >= bottom) {
        return;
    }
    store_->held.budget().spend(static_cast<std::uint64_t>((right - left + 7) / 8 * (bottom - top)));
    const auto combineOne = rowCombiners[static_cast<int>(with)];
    for (std::int64_t line = top; line < bottom; ++line) {
        const ShiftedRow dots{source.row(static_cast<std::int32_t>(line - y)),
                              static_cast<std::int64_t>(source.stride_)};
        combineOne(row(static_cast<std::int32_t>(line)), dots, x, left, right);
    }
}

Bitmap Bitmap::part(Budget& budget, std::int64_t x, std::int64_t y, std::int64_t width,
                    std::int64_t height) const {
    Bitmap copy(budget, width, height);
    copy.combine(*this, -x, -y, Operator::REPLACE);
    return copy;
}

}  // namespace jbig2
