#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "portability/export.h"

namespace quillmark {

// These functions convert between UTF-16 and the narrow texts of the product's interfaces. Narrow texts are
// in the encoding that narrowEncoding() names at the moment of the call. A text ends at its first zero.
// Characters that the encoding lacks are replaced by a substitute. Encodings other than UTF-8 need the
// charset tables: without the tables, the result is empty. Never use these functions for file paths.
KVL_EXPORT std::string utf16ToNarrow(std::u16string_view text);
KVL_EXPORT std::u16string narrowToUtf16(std::string_view text);

// Returns no value when the encoding lacks a character of the text.
KVL_EXPORT std::optional<std::string> utf16ToWholeNarrow(std::u16string_view text);

// The same for passwords. They keep the letters that the encoding lacks: see wholePassword() in
// platform/passwordText.h. A narrow password that is longer than `limit` bytes is cut.
KVL_EXPORT std::string passwordToNarrow(std::u16string_view text, std::size_t limit = std::string::npos);
KVL_EXPORT std::u16string passwordToUtf16(std::string_view text);

}  // namespace quillmark
