#include "contents/rectangle.h"

#include <algorithm>
#include <cmath>

namespace PDF_Base {

// The size is cut to whole numbers. Callers rely on it.
float Rectangle::getWidth() const {
    return std::fabs(std::trunc(urx - llx));
}

float Rectangle::getHeight() const {
    return std::fabs(std::trunc(ury - lly));
}

bool Rectangle::hasBorders() const {
    return border > 0 &&
           std::max({borderWidth, borderWidthLeft, borderWidthRight, borderWidthTop, borderWidthBottom}) > 0;
}

float Rectangle::widthOf(Side side, float width) const {
    if (!hasBorder(side)) {
        return 0;
    }
    return width == static_cast<float>(UNDEFINED) ? borderWidth : width;
}

}  // namespace PDF_Base
