#pragma once

// For the project's own sources; not installed.

#include <optional>
#include <string_view>

#include "platform/export.h"

namespace quillmark {

// Stands in a narrow password that has lost letters, because the narrow encoding lacks them. In front of this
// mark, the password has substitutes for these letters. Behind it, the whole password follows in UTF-8.
inline constexpr std::string_view passwordMark = "\2\2\2";  // nobody types this

// Returns the whole password in UTF-8, and no value for a narrow password that has all its letters.
QUILLMARK_PLATFORM_EXPORT std::optional<std::string_view> wholePassword(std::string_view narrow);

}  // namespace quillmark
