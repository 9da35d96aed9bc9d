#pragma once

// For the library's own sources.

#include <cstdint>
#include <optional>

namespace qmf {

// The characters of windows-1252 that can be seen, and blanks.
std::optional<std::uint8_t> windows1252CodeOf(char32_t character);
// Whose glyph a code shows; 0 when there is none. No-break space and soft hyphen look like the ordinary ones.
char32_t windows1252Character(std::uint8_t code);

}  // namespace qmf
