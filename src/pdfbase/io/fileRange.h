#pragma once

#include <cstdint>
#include <functional>
#include <iosfwd>
#include <optional>
#include <string>
#include <string_view>

#include "pdfbase/export.h"

namespace PDF_Base {

// Functions that read parts of a file in blocks. The file may have any position and state before the call;
// both are changed.

// The length of the file; -1 when seeking fails.
PDFCORE_EXPORT std::int64_t lengthOf(std::istream& file);

// Takes a block of bytes. Returns false to end the reading.
using TakeBlock = std::function<bool(std::string_view)>;

// Gives all bytes of a range to `take`. Returns false when the file ends before the range does, when reading
// fails, when `take` returns false, or when `offset` or `length` is negative.
[[nodiscard]] PDFCORE_EXPORT bool readRange(std::istream& file, std::int64_t offset, std::int64_t length,
                                            const TakeBlock& take);

// The bytes of a range; nothing when they can't all be read.
std::optional<std::string> textAt(std::istream& file, std::int64_t offset, std::int64_t length);

}  // namespace PDF_Base
