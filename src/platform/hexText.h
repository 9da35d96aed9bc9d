#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/export.h"

namespace quillmark {

enum class HexCase { lower, upper };

// Two digits a byte, without separators.
QUILLMARK_PLATFORM_EXPORT std::string hexText(std::span<const unsigned char> bytes, HexCase letters);

// The opposite, for digits of either case; nothing for any other character or an odd number of digits.
QUILLMARK_PLATFORM_EXPORT std::optional<std::vector<unsigned char>> bytesOfHex(std::string_view digits);

}  // namespace quillmark
