#pragma once

// For the library's own sources.

#include <cstdint>
#include <span>
#include <vector>

#include "fonts/faceSearch.h"

namespace qmf {

enum class Outlines { trueType, cff };

// The face with these glyphs only. A TrueType font stays a file, and its glyphs keep their indices. For a CFF
// font, the result is the CFF table alone, whose names or CIDs tell the glyphs. Throws a std::runtime_error
// when the font program can't be made.
std::vector<std::uint8_t> makeSubset(const FaceFile& file, Outlines outlines,
                                     std::span<const std::uint16_t> glyphs);

}  // namespace qmf
