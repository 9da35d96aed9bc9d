#pragma once

#include <cstdint>

namespace QMPlexaCP {

// The rights of somebody who opens a protected document without the owner's password.
enum DOC_PRINT_TYPE : std::int32_t { PRINT_NONE = 1, PRINT_LOW_RESOLUTION = 2, PRINT_ALL = 3 };
enum DOC_EDIT_TYPE : std::int32_t {
    EDIT_NONE = 1,
    EDIT_FILL_IN = 2,
    EDIT_FILL_IN_AND_ANNOTATE = 3,
    EDIT_ALL_BUT_ASSEMBLE = 4,
    EDIT_ASSEMBLE = 5,
    EDIT_ALL = 6,
};

}  // namespace QMPlexaCP
