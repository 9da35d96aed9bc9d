#pragma once

// For the library's own sources.

#include <cstdint>
#include <span>
#include <vector>

#include "fonts/faceSearch.h"

namespace qmf {

enum class Outlines { trueType, cff };

// The face with these glyphs only. TrueType keeps the indices of its glyphs and stays a file; of a CFF font
// comes the bare table, whose names or CIDs tell its glyphs. Throws a std::runtime_error when it can't be
// made.
std::vector<std::uint8_t> makeSubset(const FaceFile& file, Outlines outlines,
                                     std::span<const std::uint16_t> glyphs);

}  // namespace qmf
