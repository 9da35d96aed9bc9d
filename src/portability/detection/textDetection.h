#pragma once

#include <cstdint>
#include <functional>
#include <span>

#include "portability/export.h"

namespace quillmark {

// Fills the span with the bytes at this offset. Returns false when not all of them can be read.
using BlockReader = std::function<bool(std::int64_t offset, std::span<std::uint8_t> block)>;

// Tells which encodings fit a text of `size` bytes. Returns what dtctText() in dtctText.h returns for a file
// with this text.
KVL_EXPORT std::int32_t detectText(std::int64_t size, const BlockReader& read);

}  // namespace quillmark
