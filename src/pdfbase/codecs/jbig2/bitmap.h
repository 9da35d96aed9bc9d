#pragma once

#include <memory>
#include <vector>

#include "pdfbase/codecs/filterOutput.h"
#include "pdfbase/codecs/jbig2/budget.h"

namespace jbig2 {

using PDF_Base::ByteView;

enum class Operator { OR, AND, XOR, XNOR, REPLACE };
// The operator that has this number in files. Numbers without a meaning count as OR.
constexpr Operator operatorOf(int number) {
    return number <= 4 ? static_cast<Operator>(number) : Operator::OR;
}

// Black and white dots: pages, regions, symbols and patterns. 1 is black. Copies share their dots, so write
// only into a bitmap that has no copies. The unused bits at the end of a row are 0, since decoders read them
// as white dots. They may be 1 only in a bitmap from which symbols are cut out.
class Bitmap {
public:
    Bitmap() = default;
    // Makes a bitmap that is all white, or all black. Sizes that the budget doesn't allow are refused before
    // memory is taken.
    Bitmap(Budget& budget, std::int64_t width, std::int64_t height, bool black = false);

    std::int32_t width() const { return width_; }
    std::int32_t height() const { return height_; }
    std::size_t stride() const { return stride_; }
    ByteView bytes() const { return store_ ? ByteView(store_->bytes) : ByteView(); }

    std::uint8_t* row(std::int32_t y) { return store_->bytes.data() + static_cast<std::size_t>(y) * stride_; }
    const std::uint8_t* row(std::int32_t y) const {
        return store_->bytes.data() + static_cast<std::size_t>(y) * stride_;
    }
    // The dot at a place; white outside of the bitmap.
    unsigned at(std::int64_t x, std::int64_t y) const {
        if (x < 0 || x >= width_ || y < 0 || y >= height_) {
            return 0;
        }
        return row(static_cast<std::int32_t>(y))[x / 8] >> (7 - x % 8) & 1U;
    }
    void setBlack(std::int32_t x, std::int32_t y) {
        row(y)[x / 8] |= static_cast<std::uint8_t>(0x80 >> x % 8);
    }

    // Draws `source` with its upper left corner at (x, y). What lies outside is cut off.
    void combine(const Bitmap& source, std::int64_t x, std::int64_t y, Operator with);
    // A copy of a part. What lies outside of this bitmap is white.
    Bitmap part(Budget& budget, std::int64_t x, std::int64_t y, std::int64_t width,
                std::int64_t height) const;

    // Adds or removes rows at the bottom. New rows are all black or all white. Only for a bitmap that has no
    // copies.
    void setHeight(std::int64_t height, bool black);

private:
    struct Store {
        explicit Store(Budget& budget) : held(budget, sizeof(Store)) {}
        HeldBytes held;
        std::vector<std::uint8_t> bytes;
    };
    void blacken(std::int32_t from);

    std::int32_t width_ = 0;
    std::int32_t height_ = 0;
    std::size_t stride_ = 0;
    std::shared_ptr<Store> store_;
};

}  // namespace jbig2
