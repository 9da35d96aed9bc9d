#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "linearizer/fileLayout.h"

namespace PDF_Linearizer {

// The hints, which tell a reader where all pages are before their bytes arrive.
struct HintTables {
    std::string bytes;
    // Where each table but the first one begins, by its key in the hint stream's dictionary.
    std::vector<std::pair<const char*, std::size_t>> offsets;
};

// The items must be measured before. `frontLength` is the position of the first item. All positions count
// from the header and leave out the length of the hint stream.
HintTables makeHintTables(const FileLayout& layout, const Sections& sections, std::int64_t frontLength);

}  // namespace PDF_Linearizer
