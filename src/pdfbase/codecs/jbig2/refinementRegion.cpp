/*
 * Decodes a bitmap by its differences to a reference bitmap, which may be shifted against it. A
 * window of 13 bits slides along each row, taking in the pixel just decoded and the next column of
 * the row above and of three reference rows. Rows must be decoded from top to bottom, as their
 * contexts use the row above. Where a row is marked as typical, pixels with a uniform surrounding
 * in the reference are copied without reading the data.
 */
#include "pdfbase/codecs/jbig2/refinementRegion.h"

namespace jbig2 {

namespace {

// `window` holds the pixels around the current pixel. Bit 0 is the pixel to the left, and bits 1 to 3 are the
// pixels above. Nine pixels of the reference follow from bit 4 on, those of the row below first. Template 1
// uses only some of these bits.
constexpr int referenceFirst = 4;
constexpr std::uint32_t referenceDots = 0x1FF;
// Bit 0 is dropped as well, since shifting it would move it into the bits of the row above.
constexpr std::uint32_t kept = 0x0DB6;  // all but the leftmost pixel of each row
constexpr Offset usual = {-1, -1};
constexpr int adaptiveBits[] = {3, 12};

constexpr std::uint32_t contextOfTemplate1(std::uint32_t window) {
    // Bits 0 to 5 stay, bits 7 to 9 move down by one, and bit 11 becomes bit 9. Bits 6, 10 and 12,
    // three corners of the reference pixels, drop out, which leaves ten bits.
    return (window & 0x3F) | (window >> 1 & 0x1C0) | (window >> 2 & 0x200);
}

class RowDecoder {
public:
    RowDecoder(const RefinementParams& parameters, Bitmap& bitmap, ArithDecoder& decoder, Contexts& contexts)
        : parameters_(parameters), bitmap_(bitmap), decoder_(decoder), contexts_(contexts) {}

    void decode(std::int32_t y, bool isTypical) {
        const Bitmap& reference = parameters_.reference;
        const std::int64_t referenceY = std::int64_t{y} - parameters_.shiftY;
        // The pixels that come in from the right, one of each row.
        const auto incoming = [&](std::int64_t x) {
            const std::int64_t referenceX = x - parameters_.shiftX;
            return bitmap_.at(x, std::int64_t{y} - 1) << 1 | reference.at(referenceX, referenceY + 1) << 4 |
                   reference.at(referenceX, referenceY) << 7 | reference.at(referenceX, referenceY - 1) << 10;
        };
        std::uint32_t window = 0;
        // Fills the window with columns -1 to 1, as the first pixel needs them. Bit 0 stays 0
        // because there is no pixel to the left. In the main loop, the column after the next pixel
        // comes in, hence `x + 2`.
        for (int x = -1; x <= 1; ++x) {
            window = (window & kept) << 1 | incoming(x);
        }
        for (std::int32_t x = 0; x < bitmap_.width(); ++x) {
            const std::uint32_t around = window >> referenceFirst & referenceDots;
            unsigned pixel = 0;
            // This test decides whether a pixel has a code at all, so any change to it would put
            // the decoder out of step with the data.
            if (isTypical && (around == 0 || around == referenceDots)) {
                pixel = around & 1;
            } else {
                pixel = decoder_.decodeBit(contexts_[contextAt(window, x, y)]);
            }
            if (pixel != 0) {
                // The pixel must be stored before the next one is decoded: an adaptive pixel with
                // a y offset of 0 is read from this same row.
                bitmap_.setBlack(x, y);
            }
            window = (window & kept) << 1 | pixel | incoming(std::int64_t{x} + 2);
        }
    }

private:
    std::uint32_t contextAt(std::uint32_t window, std::int64_t x, std::int64_t y) const {
        if (parameters_.contextTemplate == 1) {
            return contextOfTemplate1(window);
        }
        const auto& [inBitmap, inReference] = parameters_.adaptive;
        // At its usual place, the adaptive pixel is already in the window. Otherwise its bit is
        // cleared first, because OR alone couldn't turn a 1 into a 0.
        if (inBitmap != usual) {
            window &= ~(std::uint32_t{1} << adaptiveBits[0]);
            window |= bitmap_.at(x + inBitmap.x, y + inBitmap.y) << adaptiveBits[0];
        }
        if (inReference != usual) {
            window &= ~(std::uint32_t{1} << adaptiveBits[1]);
            window |= parameters_.reference.at(x - parameters_.shiftX + inReference.x,
                                               y - parameters_.shiftY + inReference.y)
                      << adaptiveBits[1];
        }
        return window;
    }

    const RefinementParams& parameters_;
    Bitmap& bitmap_;
    ArithDecoder& decoder_;
    Contexts& contexts_;
};

}  // namespace

Contexts RefinementRegion::newContexts(int contextTemplate, Budget& budget) {
    return jbig2::newContexts(contextTemplate == 0 ? 13 : 10, budget);
}

Bitmap RefinementRegion::decode(const RefinementParams& parameters, ArithDecoder& decoder,
                                Contexts& contexts) {
    // In both templates this is the context in which just the reference pixel at the current place
    // is black: bit 8 of the window, which template 1 moves to bit 7.
    const std::size_t typicalRow = parameters.contextTemplate == 0 ? 0x0100 : 0x0080;
    Bitmap bitmap(decoder.budget(), parameters.width, parameters.height);
    RowDecoder rows(parameters, bitmap, decoder, contexts);
    bool isTypical = false;
    for (std::int32_t y = 0; y < bitmap.height(); ++y) {
        decoder.budget().spend(1 + static_cast<std::uint64_t>(bitmap.width()));
        if (parameters.typicalRows) {
            // The bit marks a change, not the state itself: the bits 1, 0, 1 make the first two
            // rows typical and the third not.
            isTypical ^= decoder.decodeBit(contexts[typicalRow]) != 0;
        }
        rows.decode(y, isTypical);
    }
    return bitmap;
}

}  // namespace jbig2
