#pragma once

// For the library's own sources.

#include <cstdint>
#include <span>
#include <vector>

#include "fonts/faceSearch.h"

namespace qmf {

enum class Outlines { trueType, cff };

// Makes a font program that has only these glyphs, the glyphs of which they consist, and glyph 0. For a
// TrueType font, the result is a whole TrueType file, in which the glyphs keep their indices. For a CFF font,
// the result is the CFF table alone, in which the glyphs get new indices, but keep their names or CIDs.
// Throws a std::runtime_error when the font program can't be made.
std::vector<std::uint8_t> makeSubset(const FaceFile& file, Outlines outlines,
                                     std::span<const std::uint16_t> glyphs);

}  // namespace qmf
