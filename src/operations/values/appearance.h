#pragma once

#include <cstdint>

namespace QMPlexaCP {

// The styles of borders, for signature fields and annotations.
enum BORDER_STYLE_TYPE : std::int32_t {
    BORDER_NONE = 0,
    BORDER_SOLID = 1,
    BORDER_DASHED = 2,
    BORDER_BEVELED = 3,
    BORDER_INSET = 4,
    BORDER_UNDERLINE = 5,
};

enum LINK_HIGHLIGHT_MODE_TYPE : std::int32_t {
    HIGHLIGHT_NONE = 0,
    HIGHLIGHT_INVERT = 1,
    HIGHLIGHT_OUTLINE = 2,
    HIGHLIGHT_PUSH = 3,
};

}  // namespace QMPlexaCP
