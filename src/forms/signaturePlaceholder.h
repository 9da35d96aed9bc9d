#pragma once

// For the library's own sources.

#include <cstdint>
#include <istream>

namespace PDF_Acroform {

// Returns true when an object begins at this offset of the file, and the first /Contents behind the offset
// has a placeholder that is still empty. Only then can the file be signed there.
bool hasPlaceholder(std::istream& file, std::int64_t offset);

}  // namespace PDF_Acroform
