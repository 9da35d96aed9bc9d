#pragma once

#include <optional>

namespace PDFPageEdit {

// Returns a rotation as 0, 90, 180 or 270 degrees. The argument is a number of quarter turns from 0 to 3, or
// a number of degrees. Returns no value when the degrees are no multiple of 90.
inline std::optional<int> degreesOf(int rotation) {
    if (rotation >= 0 && rotation <= 3) {
        return rotation * 90;
    }
    return rotation % 90 == 0 ? std::optional((rotation % 360 + 360) % 360) : std::nullopt;
}

}  // namespace PDFPageEdit
