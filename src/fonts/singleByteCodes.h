#pragma once

// For the library's own sources.

#include <cstdint>
#include <optional>

namespace qmf {

// The code of a character in windows-1252. There is no value for control characters, and for characters that
// windows-1252 lacks.
std::optional<std::uint8_t> windows1252CodeOf(char32_t character);
// The character whose glyph a code shows; 0 when there is none. The no-break space is shown as a blank, and
// the soft hyphen as a hyphen.
char32_t windows1252Character(std::uint8_t code);

}  // namespace qmf
