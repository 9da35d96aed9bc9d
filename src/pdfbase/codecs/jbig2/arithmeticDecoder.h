#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <optional>
#include <vector>

#include "pdfbase/codecs/filterOutput.h"
#include "pdfbase/codecs/jbig2/budget.h"
#include "pdfbase/export.h"

namespace jbig2 {

using PDF_Base::ByteView;

// Bits that are decoded in the same situation, for example with the same pixels around them, share a context.
// The context tells what the decoder has learned about these bits. It is an index into `estimates`. The
// lowest bit of the index is the more likely value. Each context starts as 0.
using Context = std::uint8_t;
using Contexts = std::vector<Context>;
inline Contexts newContexts(int bits, Budget& budget) {
    budget.spend((std::uint64_t{1} << bits) / 8);
    return Contexts(std::size_t{1} << bits);
}

struct Estimate {
    std::uint32_t unlikely;  // the part of the interval that the less likely value has
    Context afterLikely;
    Context afterUnlikely;
};
PDFCORE_EXPORT extern const std::array<Estimate, 94> estimates;

// The arithmetic decoder of JBIG2. After the end of its data it reads bytes of the value 0xFF.
class PDFCORE_EXPORT ArithDecoder {
public:
    ArithDecoder(ByteView data, Budget& budget) : data_(data), budget_(&budget) { initDecoder(); }

    unsigned decodeBit(Context& context) {
        const Estimate& estimate = estimates[context];
        const unsigned likely = context & 1U;
        interval_ -= estimate.unlikely;
        if (code_ < interval_) {
            if (interval_ >= half) {
                return likely;
            }
            const bool exchanged = interval_ < estimate.unlikely;
            context = exchanged ? estimate.afterUnlikely : estimate.afterLikely;
            renormalize();
            return exchanged ? 1 - likely : likely;
        }
        code_ -= interval_;
        const bool exchanged = interval_ < estimate.unlikely;
        interval_ = estimate.unlikely;
        context = exchanged ? estimate.afterLikely : estimate.afterUnlikely;
        renormalize();
        return exchanged ? likely : 1 - likely;
    }

    Budget& budget() const { return *budget_; }

private:
    static constexpr std::uint32_t half = 0x80000000;

    void initDecoder();
    void readByte();
    std::uint32_t nextByte() { return position_ < data_.size() ? data_[position_++] : 0xFF; }

    void renormalize() {
        do {
            if (bitsLeft_ == 0) {
                readByte();
            }
            const int shift = std::min(std::countl_zero(interval_), bitsLeft_);
            interval_ <<= shift;
            code_ <<= shift;
            bitsLeft_ -= shift;
        } while (interval_ < half);
    }

    ByteView data_;
    Budget* budget_;
    std::size_t position_ = 0;
    std::uint32_t code_ = 0;
    std::uint32_t interval_ = 0;
    int bitsLeft_ = 0;
    std::uint32_t byte_ = 0;
    std::uint32_t byteBehind_ = 0;
};

// Decodes numbers in arithmetic coding. Each kind of number needs an object of its own.
class PDFCORE_EXPORT IntegerDecoder {
public:
    // Returns no value for the code "out-of-band", which marks the end of a list.
    std::optional<std::int64_t> decodeInteger(ArithDecoder& decoder);

private:
    std::array<Context, 512> contexts_{};
};

// Decodes the numbers that stand for symbols, in arithmetic coding. All these numbers have the same length in
// bits.
class IdDecoder {
public:
    IdDecoder(int length, Budget& budget) : length_(length), contexts_(newContexts(length, budget)) {}
    std::uint32_t decodeId(ArithDecoder& decoder);

private:
    int length_;
    Contexts contexts_;
};

}  // namespace jbig2
