#pragma once

#include <cstdint>

#include "cmaps/export.h"

// The predefined CMaps of PDF: they say which glyph, by its number in a character collection (CID), a code in
// the text of a Chinese, Japanese or Korean font stands for. All data is in the library; both functions may
// be called by any thread.

struct pr_CMapInfo {
    std::int32_t id;  // what pr_FindCid takes
    char Registry[32];
    char Ordering[32];
    std::int32_t Supplement;
    std::int32_t WMode;  // 1: vertical
};

extern "C" {

// The groups 1, 2, 4 and 8 are generations of the CMaps. Gives the newest one that isn't newer than the
// group, with result 0; or 1 for an unknown name, which leaves `info` as it is.
CMAPS_EXPORT int pr_FindCmap(const char* name, int group, pr_CMapInfo* info);

// The CID of a code, whose bytes are read as one number, first byte highest; so codes of four bytes may be
// negative. 0, the sign for a missing glyph, when the CMap doesn't have the code or there is no such CMap.
CMAPS_EXPORT int pr_FindCid(int id, int code);
}
