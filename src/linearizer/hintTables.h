#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "linearizer/fileLayout.h"

namespace PDF_Linearizer {

// The hints tell a viewer where each page stands in the file, even before the page has arrived.
struct HintTables {
    std::string bytes;
    // The tables behind the first one: for each table, its key in the hint stream's dictionary, and the
    // position in `bytes` where the table begins.
    std::vector<std::pair<const char*, std::size_t>> offsets;
};

// The items of the layout must have their lengths already. `frontLength` is the position of the first item.
// All positions count from the header and leave out the length of the hint stream.
HintTables makeHintTables(const FileLayout& layout, const Sections& sections, std::int64_t frontLength);

}  // namespace PDF_Linearizer
