#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <span>

namespace quillmark {

// The number that a file stores at this place. All its bytes must lie within `bytes`.
template <std::unsigned_integral Number>
constexpr Number storedNumber(std::span<const std::uint8_t> bytes, std::size_t offset,
                              bool isBigEndian = false) {
    Number value = 0;
    for (std::size_t index = 0; index < sizeof(Number); ++index) {
        const std::size_t place = isBigEndian ? sizeof(Number) - 1 - index : index;
        value = static_cast<Number>(value | static_cast<Number>(bytes[offset + index]) << 8 * place);
    }
    return value;
}

}  // namespace quillmark
