#pragma once

// The form of the tables that generateCmaps writes.

#include <array>
#include <cstddef>
#include <cstdint>
#include <string_view>

namespace quillmark {

// The codes from `first` to `last` have the glyph numbers (CIDs) from `firstCid` on.
struct CmapRange {
    std::int32_t first;
    std::int32_t last;
    std::int32_t firstCid;
};

// One version of a CMap. The id of a record is its position in the table.
struct CmapRecord {
    std::string_view ordering;
    int supplement;
    int writingMode;
    int parent;  // the record to search for codes that this record lacks; 0 when there is none
    std::size_t firstRange;
    std::size_t rangeCount;
};

// The generations of the CMaps, the oldest first. A CMap may have a new version in each generation.
inline constexpr std::array<int, 4> cmapGroups = {1, 2, 4, 8};
inline constexpr int noCmap = -1;

struct CmapName {
    std::string_view name;
    std::array<int, cmapGroups.size()> ids;  // for each generation the id of a record, or noCmap
};

}  // namespace quillmark
