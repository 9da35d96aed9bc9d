#pragma once

#include <cstddef>
#include <span>

#include "platform/export.h"

namespace quillmark {

// Fills the span with cryptographic random bytes; false when the generator fails (the span is then zeroed).
[[nodiscard]] QUILLMARK_PLATFORM_EXPORT bool randomBytes(std::span<std::byte> bytes);

}  // namespace quillmark
