#include "pdfbase/codecs/jbig2/genericRegion.h"

#include <algorithm>

#include "pdfbase/codecs/fax/faxRows.h"

// The context of a pixel consists of pixels to its left and in the rows above. For the next pixel, all of
// them move by one. So the context is kept in a register, and one new bit of each row is shifted into it.
namespace jbig2 {

namespace {

// The pixels that make up the context of the decoded pixel, and their bits in this context. When the adaptive
// pixels are at their usual places, the pixels of each row stand side by side without gaps.
struct Template {
    int left;  // how many pixels to the left of the decoded pixel are used; bit 0 is the nearest of them
    // The lowest bit that belongs to the row above. The pixel of this bit stands `aboveRight` columns to the
    // right of the decoded pixel.
    int aboveFirst, aboveRight;
    // The same for the second row above. When no pixel of that row is used, `twoAboveFirst` equals `bits`.
    int twoAboveFirst, twoAboveRight;
    int bits;                  // how many bits the context has
    std::uint32_t typicalRow;  // the context of the bit that marks rows as equal
    std::array<int, 4> adaptiveBits;
    std::array<Offset, 4> adaptive;
};

constexpr Template templates[] = {
    {4, 4, 3, 11, 2, 16, 0x9B25, {4, 10, 11, 15}, {{{3, -1}, {-3, -1}, {2, -2}, {-2, -2}}}},
    {3, 3, 3, 9, 2, 13, 0x0795, {3}, {{{3, -1}}}},
    {2, 2, 2, 7, 1, 10, 0x00E5, {2}, {{{2, -1}}}},
    {4, 4, 2, 10, 0, 10, 0x0195, {4}, {{{2, -1}}}},
};

constexpr std::uint32_t bit(int place) {
    return std::uint32_t{1} << place;
}

// Moves the context of template `Number` from pixel to pixel.
template <int Number>
class Window {
public:
    // `above` and `twoAbove` are null when there is no such row.
    Window(const std::uint8_t* above, const std::uint8_t* twoAbove, std::size_t stride)
        : above_(above), twoAbove_(twoAbove), stride_(stride) {
        load();
        context_ = upper(aboveDots_, shape.aboveRight) << shape.aboveFirst;
        if constexpr (hasTwoAbove) {
            context_ |= upper(twoAboveDots_, shape.twoAboveRight) << shape.twoAboveFirst;
        }
    }

    std::uint32_t context() const { return context_; }

    // `place` is the position of the pixel within its byte.
    void push(unsigned pixel, int place) {
        context_ = (context_ & kept) << 1 | pixel |
                   (aboveDots_ >> (14 - shape.aboveRight - place) & 1) << shape.aboveFirst;
        if constexpr (hasTwoAbove) {
            context_ |= (twoAboveDots_ >> (14 - shape.twoAboveRight - place) & 1) << shape.twoAboveFirst;
        }
    }
    void nextByte() {
        ++byte_;
        load();
    }

private:
    static constexpr const Template& shape = templates[Number];
    static constexpr bool hasTwoAbove = shape.twoAboveFirst < shape.bits;
    // The bits that stay in the context for the next pixel: all but the leftmost pixel of each row.
    static constexpr std::uint32_t kept =
        (bit(shape.bits) - 1) & ~bit(shape.left - 1) & ~bit(shape.twoAboveFirst - 1) & ~bit(shape.bits - 1);

    static std::uint32_t upper(std::uint32_t dots, int right) { return dots >> (15 - right); }
    std::uint32_t dotsOf(const std::uint8_t* row) const {
        if (row == nullptr || byte_ >= stride_) {
            return 0;
        }
        return std::uint32_t{row[byte_]} << 8 | (byte_ + 1 < stride_ ? row[byte_ + 1] : 0U);
    }
    void load() {
        aboveDots_ = dotsOf(above_);
        if constexpr (hasTwoAbove) {
            twoAboveDots_ = dotsOf(twoAbove_);
        }
    }

    const std::uint8_t* above_;
    const std::uint8_t* twoAbove_;
    std::size_t stride_;
    std::size_t byte_ = 0;
    std::uint32_t aboveDots_ = 0;  // the row above: its byte at byte_, and the next byte
    std::uint32_t twoAboveDots_ = 0;
    std::uint32_t context_ = 0;
};

// Two kinds of pixels that need extra steps: adaptive pixels at unusual places, and pixels to skip.
class Exceptions {
public:
    explicit Exceptions(const GenericParams& parameters) : skip_(parameters.skip) {
        const Template& shape = templates[parameters.contextTemplate];
        for (std::size_t i = 0; i < std::size_t(adaptivePixels(parameters.contextTemplate)); ++i) {
            if (parameters.adaptive[i] != shape.adaptive[i]) {
                moved_[count_++] = {parameters.adaptive[i], shape.adaptiveBits[i]};
                mask_ &= ~bit(shape.adaptiveBits[i]);
            }
        }
    }
    bool any() const { return count_ > 0 || skip_ != nullptr; }
    bool skips(std::int32_t x, std::int32_t y) const { return skip_ != nullptr && skip_->at(x, y) != 0; }
    std::uint32_t applied(std::uint32_t context, const Bitmap& bitmap, std::int32_t x, std::int32_t y) const {
        context &= mask_;
        for (std::size_t i = 0; i < count_; ++i) {
            const auto& [offset, place] = moved_[i];
            context |= bitmap.at(std::int64_t{x} + offset.x, std::int64_t{y} + offset.y) << place;
        }
        return context;
    }

private:
    struct Moved {
        Offset offset;
        int place = 0;
    };
    const Bitmap* skip_;
    std::array<Moved, 4> moved_{};
    std::size_t count_ = 0;
    std::uint32_t mask_ = ~std::uint32_t{0};
};

template <int Number>
void decodeRow(Bitmap& bitmap, std::int32_t y, const Exceptions& exceptions, ArithDecoder& shared,
               Contexts& contexts) {
    Window<Number> window(y > 0 ? bitmap.row(y - 1) : nullptr, y > 1 ? bitmap.row(y - 2) : nullptr,
                          bitmap.stride());
    std::uint8_t* const row = bitmap.row(y);
    if (exceptions.any()) {
        for (std::int32_t x = 0; x < bitmap.width(); ++x) {
            unsigned pixel = 0;
            if (!exceptions.skips(x, y)) {
                pixel = shared.decodeBit(contexts[exceptions.applied(window.context(), bitmap, x, y)]);
            }
            row[x / 8] |= static_cast<std::uint8_t>(pixel << (7 - x % 8));
            window.push(pixel, x % 8);
            if (x % 8 == 7) {
                window.nextByte();
            }
        }
        return;
    }
    ArithDecoder decoder = shared;  // a local copy can stay in registers, which is faster
    for (std::int32_t x = 0; x < bitmap.width(); x += 8) {
        const int count = std::min(bitmap.width() - x, 8);
        unsigned dots = 0;
        for (int i = 0; i < count; ++i) {
            const unsigned pixel = decoder.decodeBit(contexts[window.context()]);
            dots = dots << 1 | pixel;
            window.push(pixel, i);
        }
        row[x / 8] = static_cast<std::uint8_t>(dots << (8 - count));
        window.nextByte();
    }
    shared = decoder;
}

constexpr decltype(&decodeRow<0>) rowDecoders[] = {decodeRow<0>, decodeRow<1>, decodeRow<2>, decodeRow<3>};

}  // namespace

std::array<Offset, 4> usualAdaptive(int contextTemplate) {
    return templates[contextTemplate].adaptive;
}

Contexts GenericRegion::newContexts(int contextTemplate, Budget& budget) {
    return jbig2::newContexts(templates[contextTemplate].bits, budget);
}

Bitmap GenericRegion::decode(const GenericParams& parameters, ArithDecoder& decoder, Contexts& contexts) {
    Bitmap bitmap(decoder.budget(), parameters.width, parameters.height);
    const Exceptions exceptions(parameters);
    const Template& shape = templates[parameters.contextTemplate];
    bool isTypical = false;
    for (std::int32_t y = 0; y < bitmap.height(); ++y) {
        decoder.budget().spend(1 + bitmap.stride());
        if (parameters.typicalRows) {
            isTypical ^= decoder.decodeBit(contexts[shape.typicalRow]) != 0;
        }
        if (!isTypical) {
            decoder.budget().spend(static_cast<std::uint64_t>(bitmap.width()));
            rowDecoders[parameters.contextTemplate](bitmap, y, exceptions, decoder, contexts);
        } else if (y > 0) {
            std::copy_n(bitmap.row(y - 1), bitmap.stride(), bitmap.row(y));
        }
    }
    return bitmap;
}

Bitmap GenericRegion::decodeFax(std::int64_t width, std::int64_t height, ByteView data, Budget& budget,
                                std::size_t* used) {
    constexpr std::uint32_t endOfBlock = 0x001001;
    Bitmap bitmap(budget, width, height);
    PDF_Base::fax::RowReader reader(data, bitmap.width());
    for (std::int32_t y = 0; y < bitmap.height() && bitmap.width() > 0; ++y) {
        const auto result = reader.readRowByAbove();
        budget.spend(1 + bitmap.stride() + reader.row().size());
        PDF_Base::fax::drawBlackRuns(reader.row(), bitmap.width(), true, bitmap.row(y));
        if (result != PDF_Base::fax::RowResult::COMPLETE) {
            break;
        }
    }
    if (reader.bits().peek(24) == endOfBlock) {
        reader.bits().skip(24);
    }
    if (used != nullptr) {
        *used = reader.bits().bytePosition();
    }
    return bitmap;
}

}  // namespace jbig2
