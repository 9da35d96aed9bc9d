#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

namespace PDF_Base {

// Reads an unsigned field of 0 to 8 bytes, most significant byte first, and moves the position behind the
// field. Returns false and changes nothing when `width` is not from 0 to 8, or when the data ends within the
// field.
constexpr bool readBigEndianField(std::span<const std::uint8_t> data, std::size_t& position, int width,
                                  std::uint64_t& value) {
    if (width < 0 || width > 8 || position > data.size() ||
        data.size() - position < static_cast<std::size_t>(width)) {
        return false;
    }
    value = 0;
    for (int i = 0; i < width; ++i) {
        value = value * 256 + data[position++];
    }
    return true;
}

}  // namespace PDF_Base
