#pragma once

// For the project's own sources; not installed.

#include <optional>
#include <string>
#include <string_view>

#include "platform/export.h"

namespace quillmark {

// The narrow encoding (see platform/textEncoding.h) may lack some letters of a password. In this encoding,
// such a password has three parts: the password with substitutes for these letters, this mark, and the whole
// password in UTF-8.
inline constexpr std::string_view passwordMark = "\2\2\2";  // nobody types this

// Returns the part behind the mark. Returns no value when there is no mark, and when the narrow encoding is
// UTF-8, which lacks no letters.
QUILLMARK_PLATFORM_EXPORT std::optional<std::string_view> wholePassword(std::string_view narrow);

// Returns the letters of a password in the narrow encoding. Returns no value when its bytes are no text.
QUILLMARK_PLATFORM_EXPORT std::optional<std::u16string> lettersOfPassword(std::string_view narrow);

}  // namespace quillmark
