#include "cmaps/cmapLookup.h"

#include <algorithm>
#include <span>

#include "cmaps/cmapRecords.h"

// The ranges of all CMaps, one CMap after the other. The ranges of each CMap are in ascending order.
asm(".pushsection .rodata\n"
    ".balign 4\n"
    ".hidden cmapRanges\n"
    ".globl cmapRanges\n"
    "cmapRanges:\n"
    ".incbin \"" CMAP_RANGES
    "\"\n"
    ".popsection\n");

extern "C" __attribute__((visibility("hidden"))) const quillmark::CmapRange cmapRanges[];

// A record has at most two parents above it, so following them always ends.
static_assert(std::all_of(quillmark::cmapRecords.begin(), quillmark::cmapRecords.end(),
                          [](const auto& record) {
                              using quillmark::cmapRecords;
                              return cmapRecords[cmapRecords[record.parent].parent].parent == 0;
                          }));

int pr_FindCmap(const char* name, int group, pr_CMapInfo* info) {
    using namespace quillmark;
    const auto* found =
        std::lower_bound(cmapNames.begin(), cmapNames.end(), std::string_view(name),
                         [](const CmapName& each, std::string_view wanted) { return each.name < wanted; });
    if (found == cmapNames.end() || found->name != name) {
        return 1;
    }
    for (; group > 0; group /= 2) {
        const auto column = std::find(cmapGroups.begin(), cmapGroups.end(), group) - cmapGroups.begin();
        const int id = column < std::ssize(cmapGroups) ? found->ids[column] : noCmap;
        if (id != noCmap) {
            const CmapRecord& record = cmapRecords[id];
            *info = {id, "Adobe", {}, record.supplement, record.writingMode};
            record.ordering.copy(info->Ordering, sizeof info->Ordering - 1);
            return 0;
        }
    }
    return 1;
}

int pr_FindCid(int id, int code) {
    using namespace quillmark;
    if (id < 0 || id >= std::ssize(cmapRecords)) {
        return 0;
    }
    do {
        const CmapRecord& record = cmapRecords[id];
        const std::span ranges(cmapRanges + record.firstRange, record.rangeCount);
        const auto found =
            std::lower_bound(ranges.begin(), ranges.end(), code,
                             [](const CmapRange& range, int wanted) { return range.last < wanted; });
        if (found != ranges.end() && found->first <= code) {
            return found->firstCid + (code - found->first);
        }
        id = record.parent;
    } while (id != 0);
    return 0;
}
