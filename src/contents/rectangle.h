#pragma once

#include "contents/export.h"
#include "pdfbase/fonts/color.h"

namespace PDF_Base {

// A box with the border and background that PDFContentByte::rectangle() draws. The corners may come in any
// order. Only with useVariableBorders, llx and lly must be the lower left corner.
class PDFCONTENT_EXPORT Rectangle {
public:
    enum Side : int { UNDEFINED = -1, TOP = 1, BOTTOM = 2, LEFT = 4, RIGHT = 8, BOX = 15 };

    Rectangle(float left, float bottom, float right, float top, int angle)
        : llx(left), lly(bottom), urx(right), ury(top), rotation(angle) {}
    Rectangle(float right, float top) : Rectangle(0, 0, right, top, 0) {}

    // The size, cut to whole numbers and never negative.
    float getWidth() const;
    float getHeight() const;

    bool hasBorders() const;  // whether `border` names a side, and one of the widths is above 0
    bool hasBorder(int sides) const { return border != UNDEFINED && (border & sides) == sides; }
    // Returns the width of the border at one side. `width` is the width that is set for this side; when it is
    // -1, borderWidth counts. The result is 0 when the side has no border.
    float widthOf(Side side, float width) const;

    float llx;
    float lly;
    float urx;
    float ury;
    int border = BOX;                       // the sides that have a border, added up
    float borderWidth = 0;                  // -1: not set
    Color borderColor = Color(0, 0, 0, 0);  // this value stands for the present colour
    Color borderColorLeft = Color::BLACK;   // colours and widths of sides need useVariableBorders
    Color borderColorRight = Color::BLACK;
    Color borderColorTop = Color::BLACK;
    Color borderColorBottom = Color::BLACK;
    float borderWidthLeft = 0;  // -1: as borderWidth
    float borderWidthRight = 0;
    float borderWidthTop = 0;
    float borderWidthBottom = 0;
    bool useVariableBorders = false;            // draw each side with its own colour and width
    Color backgroundColor = Color(0, 0, 0, 0);  // none
    int rotation;                               // the page's /Rotate, when the box is that of a page
};

}  // namespace PDF_Base
