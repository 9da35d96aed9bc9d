#pragma once

#include <optional>

namespace PDFPageEdit {

// A rotation as callers state it, in quarter turns or degrees, as 0, 90, 180 or 270.
inline std::optional<int> degreesOf(int rotation) {
    if (rotation >= 0 && rotation <= 3) {
        return rotation * 90;
    }
    return rotation % 90 == 0 ? std::optional((rotation % 360 + 360) % 360) : std::nullopt;
}

}  // namespace PDFPageEdit
