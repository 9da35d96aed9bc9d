#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>

#include "pdfbase/codecs/filterOutput.h"

namespace PDF_Base {

// The bits of a span, the highest of each byte first. Behind the end only zeros are read; atEnd() tells
// whether the end was reached.
class BitReader {
public:
    explicit BitReader(ByteView data) : data_(data) {}

    // Returns the next `count` bits (1 to 32). The position stays where it is.
    std::uint32_t peek(int count) const {
        return static_cast<std::uint32_t>((wordAt(position_ / 8) << position_ % 8) >> (64 - count));
    }
    void skip(std::size_t bits) { position_ += bits; }
    void alignToByte() { position_ = (position_ + 7) / 8 * 8; }

    std::size_t bytePosition() const { return std::min((position_ + 7) / 8, data_.size()); }
    std::size_t bitsLeft() const { return position_ < data_.size() * 8 ? data_.size() * 8 - position_ : 0; }
    bool atEnd() const { return bitsLeft() == 0; }

private:
    std::uint64_t wordAt(std::size_t byte) const {
        std::uint64_t word = 0;
        if (byte + sizeof word <= data_.size()) {
            std::memcpy(&word, data_.data() + byte, sizeof word);
        } else if (byte < data_.size()) {
            std::memcpy(&word, data_.data() + byte, data_.size() - byte);
        }
        return std::endian::native == std::endian::little ? __builtin_bswap64(word) : word;
    }

    ByteView data_;
    std::size_t position_ = 0;  // in bits
};

}  // namespace PDF_Base
