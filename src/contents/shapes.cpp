// Shapes that consist of several operators.

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "contents/contentWriter.h"
#include "pdfbase/object/failure.h"

namespace PDF_Base {

namespace {

void order(float& low, float& high) {
    if (low > high) {
        std::swap(low, high);
    }
}

}  // namespace

// Paints the background first, because the inner half of the border lies on top of it. Without
// useVariableBorders no state is saved, so a line width set here is still in force after the call.
void PDFContentByte::rectangle(const Rectangle& box) {
    float x1 = box.llx;
    float y1 = box.lly;
    float x2 = box.urx;
    float y2 = box.ury;
    order(x1, x2);
    order(y1, y2);
    if (!box.backgroundColor.isNULL()) {
        setColorFill(box.backgroundColor);
        rectangle(x1, y1, x2 - x1, y2 - y1);
        fill();
        resetRGBColorFill();
    }
    if (!box.hasBorders()) {
        return;
    }
    // This gets the box itself, not the sorted corners.
    if (box.useVariableBorders) {
        variableRectangle(box);
        return;
    }
    // With -1 the line width that is in force already is used.
    if (box.borderWidth != static_cast<float>(Rectangle::UNDEFINED)) {
        setLineWidth(box.borderWidth);
    }
    if (!box.borderColor.isNULL()) {
        setColorStroke(box.borderColor);
    }
    // A full border is one closed path, so its corners are joined. Otherwise each side is a line
    // of its own, and two sides that meet have no join. The one stroke() below paints them all.
    if (box.hasBorder(Rectangle::BOX)) {
        rectangle(x1, y1, x2 - x1, y2 - y1);
    } else {
        const auto side = [&](Rectangle::Side which, float fromX, float fromY, float toX, float toY) {
            if (box.hasBorder(which)) {
                moveTo(fromX, fromY);
                lineTo(toX, toY);
            }
        };
        side(Rectangle::RIGHT, x2, y1, x2, y2);
        side(Rectangle::LEFT, x1, y1, x1, y2);
        side(Rectangle::BOTTOM, x1, y1, x2, y1);
        side(Rectangle::TOP, x1, y2, x2, y2);
    }
    stroke();
    if (!box.borderColor.isNULL()) {
        resetRGBColorStroke();
    }
}

// Top and bottom borders run from edge to edge. A left or right border of another colour ends between them,
// and a triangle in the colour of this border covers half of the corner.
void PDFContentByte::variableRectangle(const Rectangle& box) {
    const float top = box.ury;
    const float bottom = box.lly;
    // A side without a border gets 0. It is then skipped below, and the left and right borders
    // aren't shortened for it.
    const float topWidth = box.widthOf(Rectangle::TOP, box.borderWidthTop);
    const float bottomWidth = box.widthOf(Rectangle::BOTTOM, box.borderWidthBottom);
    const float rightWidth = box.widthOf(Rectangle::RIGHT, box.borderWidthRight);
    const float leftWidth = box.widthOf(Rectangle::LEFT, box.borderWidthLeft);

    // Line settings and colours change freely from here on; restoreState() at the end brings the
    // former ones back.
    saveState();
    setLineCap(0);
    setLineJoin(0);
    // strokeLine() is only called with widths above 0, so the first line always sets its width.
    // The empty colours likewise make the first use set a colour. Later calls write only what has
    // changed.
    float currentWidth = 0;
    std::optional<Color> strokeColor;
    std::optional<Color> fillColor;
    const auto strokeLine = [&](float width, const Color& color, float x1, float y1, float x2, float y2) {
        if (width != currentWidth) {
            setLineWidth(currentWidth = width);
        }
        if (!strokeColor || !compareColors(*strokeColor, color)) {
            color.isNULL() ? resetRGBColorStroke() : setColorStroke(color);
            strokeColor = color;
        }
        moveTo(x1, y1);
        lineTo(x2, y2);
        stroke();
    };
    // Two lines are enough for the triangle, since filling closes an open path.
    const auto corner = [&](float outerX, float outerY, float innerX, float innerY) {
        moveTo(outerX, outerY);
        lineTo(outerX, innerY);
        lineTo(innerX, innerY);
        fill();
    };
    // `inwards` is 1 for the left side, -1 for the right one.
    const auto upright = [&](float width, const Color& color, float edge, float inwards) {
        const bool joinsTop = compareColors(box.borderColorTop, color);
        const bool joinsBottom = compareColors(box.borderColorBottom, color);
        // A line is painted half to each side of its path, so the path runs half a width inside
        // the edge.
        const float middle = edge + inwards * width / 2;
        // Example: in a box from 0 0 to 100 50, the left border is 4 wide and the top border, in
        // another colour, is 10 wide. The line runs at x = 2 and ends at y = 40. The triangle 0
        // 50, 0 40, 4 40 then takes the lower left half of the corner, and the upper half keeps
        // the colour of the top border.
        strokeLine(width, color, middle, joinsTop ? top : top - topWidth, middle,
                   joinsBottom ? bottom : bottom + bottomWidth);
        if (joinsTop && joinsBottom) {
            return;
        }
        if (!fillColor || !compareColors(*fillColor, color)) {
            color.isNULL() ? resetRGBColorFill() : setColorFill(color);
            fillColor = color;
        }
        if (!joinsTop) {
            corner(edge, top, edge + inwards * width, top - topWidth);
        }
        if (!joinsBottom) {
            corner(edge, bottom, edge + inwards * width, bottom + bottomWidth);
        }
    };

    // Top and bottom must come before the sides, whose triangles are painted over their ends.
    if (topWidth > 0) {
        const float y = top - topWidth / 2;
        strokeLine(topWidth, box.borderColorTop, box.llx, y, box.urx, y);
    }
    if (bottomWidth > 0) {
        const float y = bottom + bottomWidth / 2;
        strokeLine(bottomWidth, box.borderColorBottom, box.urx, y, box.llx, y);
    }
    if (rightWidth > 0) {
        upright(rightWidth, box.borderColorRight, box.urx, -1);
    }
    if (leftWidth > 0) {
        upright(leftWidth, box.borderColorLeft, box.llx, 1);
    }
    restoreState();
}

// Returns the arc as Bézier curves within the ellipse that fits the box. Each segment holds eight
// numbers: the start point, two control points and the end point. Angles are in degrees.
std::vector<PDFContentByte::Segment> PDFContentByte::bezierArc(float x1, float y1, float x2, float y2,
                                                               float start, float extent) {
    constexpr float mostTurns = 100;
    // The negated comparison also catches NaN. The limit of 36000 degrees keeps the conversion to
    // int in range and the number of segments at 400 or less.
    if (!(std::fabs(extent) <= mostTurns * 360)) {
        throw Failure(Failure::DRAWING, "Not an angle");
    }
    // An angle of 0 would make the sine below 0, and kappa a division by zero.
    if (extent == 0) {
        return {};
    }
    // Each segment covers less than 91 degrees.
    const int pieces = std::max(1, (static_cast<int>(std::fabs(extent)) + 89) / 90);
    const float angle = extent / static_cast<float>(pieces);
    const double centreX = (x1 + x2) / 2;
    const double centreY = (y1 + y2) / 2;
    const double radiusX = (x2 - x1) / 2;
    const double radiusY = (y2 - y1) / 2;
    const double half = angle * PI / 360;
    // The distance of the control points from the ends, in radii. For a piece of 90 degrees, half
    // is 45 degrees and kappa about 0.5523.
    const double kappa = static_cast<float>((1 - std::cos(half)) * 4 / 3 / std::sin(half));

    std::vector<Segment> segments;
    for (int piece = 0; piece < pieces; ++piece) {
        const double from = (start + static_cast<float>(piece) * angle) * PI / 180;
        const double to = (start + static_cast<float>(piece + 1) * angle) * PI / 180;
        const double cos0 = std::cos(from);
        const double sin0 = std::sin(from);
        const double cos1 = std::cos(to);
        const double sin1 = std::sin(to);
        const auto x = [&](double value) { return static_cast<float>(centreX + radiusX * value); };
        const auto y = [&](double value) { return static_cast<float>(centreY - radiusY * value); };
        // The control points lie on the tangents at both ends, so neighbouring pieces meet without
        // a kink. The end of one piece is computed from the same angle as the start of the next.
        segments.push_back({x(cos0), y(sin0), x(cos0 - kappa * sin0), y(sin0 + kappa * cos0),
                            x(cos1 + kappa * sin1), y(sin1 - kappa * cos1), x(cos1), y(sin1)});
    }
    return segments;
}

// Begins a new subpath and leaves the painting to the caller. Each segment starts where the last
// one ended, so only the first start point is used. An extent of 0 adds nothing.
void PDFContentByte::arc(float x1, float y1, float x2, float y2, float start, float extent) {
    const std::vector<Segment> segments = bezierArc(x1, y1, x2, y2, start, extent);
    if (segments.empty()) {
        return;
    }
    moveTo(segments[0][0], segments[0][1]);
    for (const Segment& s : segments) {
        curveTo(s[2], s[3], s[4], s[5], s[6], s[7]);
    }
}

void PDFContentByte::ellipse(float x1, float y1, float x2, float y2) {
    arc(x1, y1, x2, y2, 0, 360);
}

// Four quarter curves, beginning and ending at the right. The factor is the kappa that bezierArc()
// gets for 90 degrees. No closePath() is written, and painting is left to the caller.
void PDFContentByte::circle(float x, float y, float radius) {
    const float r = radius;
    const float k = r * 0.5523F;
    moveTo(x + r, y);
    curveTo(x + r, y + k, x + k, y + r, x, y + r);
    curveTo(x - k, y + r, x - r, y + k, x - r, y);
    curveTo(x - r, y - k, x - k, y - r, x, y - r);
    curveTo(x + k, y - r, x + r, y - k, x + r, y);
}

// A negative width or height moves the corner: x = 10 with width -30 becomes x = -20 and right =
// 10. The sign of the radius is ignored. Beyond half of the shorter side, the straight edges would
// run backwards.
void PDFContentByte::roundRectangle(float x, float y, float width, float height, float radius) {
    x += std::min(width, 0.0F);
    y += std::min(height, 0.0F);
    const float right = x + std::fabs(width);
    const float top = y + std::fabs(height);
    const float r = std::fabs(radius);
    // The control points are measured from the corner here, not from the centre of the arc: 1 -
    // 0.5523 = 0.4477.
    const float b = r * 0.4477F;
    moveTo(x + r, y);
    lineTo(right - r, y);
    curveTo(right - b, y, right, y + b, right, y + r);
    lineTo(right, top - r);
    curveTo(right, top - b, right - b, top, right - r, top);
    lineTo(x + r, top);
    curveTo(x + b, top, x, top - b, x, top - r);
    lineTo(x, y + r);
    curveTo(x, y + b, x + b, y, x + r, y);
}

// Paints from the outside inwards, each part at its own inset. No state is saved: the stroke
// colour stays black, the fill colour white and the line width 1.
void PDFContentByte::drawTextField(float x1, float y1, float x2, float y2) {
    order(x1, x2);
    order(y1, y2);
    const auto thinLine = [this] {
        setLineWidth(1);
        setLineCap(0);
    };
    // A line up the left side and along the top.
    const auto shadow = [&](float inset) {
        thinLine();
        moveTo(x1 + inset, y1 + inset);
        lineTo(x1 + inset, y2 - inset);
        lineTo(x2 - inset, y2 - inset);
        stroke();
    };
    setColorStroke(Color::RED);
    thinLine();
    rectangle(x1, y1, x2 - x1, y2 - y1);
    stroke();

    thinLine();
    setColorFill(Color::WHITE);
    // The frame is 1 wide and centred on the edge, so it reaches 0.5 inwards. The fill begins
    // there and leaves the frame whole.
    rectangle(x1 + 0.5F, y1 + 0.5F, x2 - x1 - 1, y2 - y1 - 1);
    fill();

    setColorStroke(Color::GRAY);
    thinLine();
    moveTo(x1 + 1, y1 + 1.5F);
    lineTo(x2 - 1.5F, y1 + 1.5F);
    lineTo(x2 - 1.5F, y2 - 1);
    stroke();

    // The first shadow still has the gray set above. It covers the insets 0.5 to 1.5, and the
    // black one follows directly from 1.5 to 2.5.
    shadow(1);
    setColorStroke(Color::BLACK);
    shadow(2);
}

}  // namespace PDF_Base
