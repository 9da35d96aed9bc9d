#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/export.h"

namespace quillmark {

// The encoding of the narrow texts of the product's interfaces: "WINDOWS31J", "EUC-JP", "ISO-2022-JP" or
// "UTF-8". Each call reads the name from PLX_MBCS_ENCODING or, when that variable isn't set, from LANG. When
// this gives none of the four names, the encoding is WINDOWS31J, unless useUtf8WhenUnset() makes it UTF-8.
// Locales have other names for the Japanese ones, such as "SJIS" and "eucJP", which count, too. File paths
// are never converted to this encoding.
QUILLMARK_PLATFORM_EXPORT std::string narrowEncoding();

// Makes UTF-8 the encoding for the whole process when neither PLX_MBCS_ENCODING nor LANG names one of the
// four encodings. The signing module calls this when it is loaded, and the product's programs that don't use
// the module call it at their start.
QUILLMARK_PLATFORM_EXPORT void useUtf8WhenUnset();

enum class Unmappable { substitute, refuse };

// Conversion between UTF-16 and a named encoding. Returns no value when the encoding is unknown. When
// `unmappable` is refuse, a character without a counterpart and malformed bytes also give no value. U+0000
// is converted like any other character.
QUILLMARK_PLATFORM_EXPORT std::optional<std::string> encodeText(
    std::u16string_view text, std::string_view encoding, Unmappable unmappable = Unmappable::substitute);
QUILLMARK_PLATFORM_EXPORT std::optional<std::u16string> decodeText(
    std::string_view bytes, std::string_view encoding, Unmappable unmappable = Unmappable::substitute);

// The text in one line, for a terminal. Blanks take the place of control characters, and of characters that
// change the direction of the text behind them.
QUILLMARK_PLATFORM_EXPORT std::u16string printableText(std::u16string text);

}  // namespace quillmark
