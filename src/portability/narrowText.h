#pragma once

#include <string>
#include <string_view>

#include "portability/export.h"

namespace quillmark {

// The narrow texts of the product's interfaces, in the encoding that narrowEncoding() names at the moment of
// the call. A text ends at its first zero; what the encoding lacks becomes a substitute. Never for file
// paths.
KVL_EXPORT std::string utf16ToNarrow(std::u16string_view text);
KVL_EXPORT std::u16string narrowToUtf16(std::string_view text);

}  // namespace quillmark
