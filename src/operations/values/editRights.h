#pragma once

// For the project's own sources; not installed.

#include <cstdint>

#include "operations/values/permissions.h"

namespace QMPlexaCP {

// The bits that each type of editing has in /P, the permissions of a protected document. The type with the
// most rights comes first.
struct EditRights {
    DOC_EDIT_TYPE type;
    std::int32_t bits;
};
inline constexpr EditRights editRights[] = {
    {EDIT_ALL, 0x528},     {EDIT_ALL_BUT_ASSEMBLE, 0x128}, {EDIT_FILL_IN_AND_ANNOTATE, 0x120},
    {EDIT_FILL_IN, 0x100}, {EDIT_ASSEMBLE, 0x400},
};

// Returns the first type in `editRights` whose bits are all set in `permissions`, or EDIT_NONE. So the type
// never permits more than `permissions` does. A user who may annotate may always fill in forms, too.
constexpr DOC_EDIT_TYPE editTypeWithin(std::int32_t permissions) {
    permissions |= (permissions & 0x20) != 0 ? 0x100 : 0;
    for (const auto& [type, bits] : editRights) {
        if ((permissions & bits) == bits) {
            return type;
        }
    }
    return EDIT_NONE;
}

}  // namespace QMPlexaCP
