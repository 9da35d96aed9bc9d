#pragma once

// What callers say and learn about the annotations of a page.

namespace PdfCommon {

// Points and rectangles in points of 1/72 inch; y grows upwards, so `top` is the larger one.
struct PointAnnot {
    float x = 0;
    float y = 0;

    bool operator==(const PointAnnot&) const = default;
};

struct RectangleAnnot {
    float left = 0;
    float top = 0;
    float right = 0;
    float bottom = 0;

    bool operator==(const RectangleAnnot&) const = default;
};

}  // namespace PdfCommon

namespace PDF_Base {

using PdfCommon::PointAnnot;
using PdfCommon::RectangleAnnot;

}  // namespace PDF_Base
