#pragma once

#include <cstdint>

#include "cmaps/export.h"

// The predefined CMaps of PDF. A CMap is for texts in a Chinese, Japanese or Korean font. It turns each code
// in the text into a CID, which is the number of a glyph. All data is in the library, and any thread may call
// both functions.

struct pr_CMapInfo {
    std::int32_t id;  // the argument for pr_FindCid
    char Registry[32];
    char Ordering[32];
    std::int32_t Supplement;
    std::int32_t WMode;  // 1: vertical
};

extern "C" {

// Finds a CMap by its name. `group` is a generation of the CMaps: 1 (the oldest), 2, 4 or 8. The function
// takes the newest CMap with this name that isn't newer than `group`. Returns 0 when there is such a CMap.
// Otherwise returns 1 and leaves `info` as it is.
CMAPS_EXPORT int pr_FindCmap(const char* name, int group, pr_CMapInfo* info);

// The CID of a code. The bytes of the code are read as one number, the first byte highest, so codes of four
// bytes may be negative. Returns 0, the CID of the sign for a missing glyph, when the CMap doesn't have the
// code or doesn't exist.
CMAPS_EXPORT int pr_FindCid(int id, int code);
}
