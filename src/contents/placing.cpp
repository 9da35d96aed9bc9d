/*
 * Places templates and pictures by writing a matrix and a Do operator into the content stream. The
 * overloads that take a position, two corners or a rectangle only work out a matrix; they all end
 * in the overload with six numbers. That one checks the owner, gets a resource name and writes the
 * line. The extent of the object decides whether the matrix starts from its bounding box or from
 * the unit square.
 */
#include <algorithm>
#include <array>

#include "contents/xobjectTemplate.h"
#include "pdfbase/object/failure.h"

namespace PDF_Base {

namespace {

// For each orientation of a picture, the matrix that turns the picture upright within the unit square.
constexpr std::array<std::array<float, 6>, 8> turns = {{{1, 0, 0, 1, 0, 0},
                                                        {-1, 0, 0, 1, 1, 0},
                                                        {-1, 0, 0, -1, 1, 1},
                                                        {1, 0, 0, -1, 0, 1},
                                                        {0, -1, -1, 0, 1, 1},
                                                        {0, -1, 1, 0, 0, 1},
                                                        {0, 1, 1, 0, 0, 0},
                                                        {0, 1, -1, 0, 1, 0}}};

}  // namespace

void PDFContentByte::addTemplate(PDFTemplate* object, float a, float b, float c, float d, float e, float f) {
    PageResources& resources = needResources();
    // Checked before the object gets a resource name here and before its line is written.
    if (object->getDocument() != document_) {
        throw Failure(Failure::DRAWING, "The template belongs to another document");
    }
    const auto reference = makeObject<PDFIndirect>(object->getIndirectReference());
    const PDFName name = resources.addXObject("/Im", reference.get());
    // The copy must be taken before the paints are replaced. They are changed outside the q and Q
    // below, so Q doesn't bring them back.
    const PaintState before = paint_;
    if (!object->isInFillColor()) {  // the opacity of a colour is for what is painted in this colour
        setFill(Paint());
        setStroke(Paint());
    }
    // Orientations count from 1, the table from 0. The turn comes first, then the placing:
    // orientation 6 with a=200, d=100, e=10, f=20 gives 0 -100 200 0 10 120, which still fills the
    // box from 10 20 to 210 120.
    const auto& [turnA, turnB, turnC, turnD, turnE, turnF] =
        turns[static_cast<std::size_t>(object->getOrientation() - 1)];
    // This q and Q are written directly and leave stateList_ alone.
    writeLine({turnA * a + turnB * c, turnA * b + turnB * d, turnC * a + turnD * c, turnC * b + turnD * d,
               turnE * a + turnF * c + e, turnE * b + turnF * d + f},
              " cm " + name.text() + "  Do Q", " q ");
    setFill(before.fill);
    setStroke(before.stroke);
}

// A form keeps its size, and its lower left corner goes to x, y: a box beginning at 10 20, placed
// at 50 50, is moved by 40 30. For other objects the width and height become the scale; the
// original size counts only when both are 0.
void PDFContentByte::addTemplate(PDFTemplate* object, float x, float y) {
    if (object->getExtent() == PDFTemplate::FORM) {
        const Rectangle box = object->getBoundingBox();
        addTemplate(object, 1, 0, 0, 1, x - std::min(box.llx, box.urx), y - std::min(box.lly, box.ury));
        return;
    }
    float width = object->getWidth();
    float height = object->getHeight();
    if (width == 0 && height == 0) {
        width = object->getOriginWidth();
        height = object->getOriginHeight();
    }
    addTemplate(object, width, 0, 0, height, x, y);
}

// Fits the box between the two corners. A form's box is sorted first, but the target isn't, so x2
// < x1 mirrors the object. A form with the box 10 20 110 220, placed from 0 0 to 50 100, gets the
// scale 0.5 and the shift -5 -10.
void PDFContentByte::addTemplate(PDFTemplate* object, float x1, float y1, float x2, float y2) {
    Rectangle box = object->getBoundingBox();
    if (object->getExtent() == PDFTemplate::PICTURE) {
        box = Rectangle(1, 1);
    } else if (object->getExtent() == PDFTemplate::FORM) {
        box = Rectangle(std::min(box.llx, box.urx), std::min(box.lly, box.ury), std::max(box.llx, box.urx),
                        std::max(box.lly, box.ury), 0);
    }
    // Without this check the scale would be a division by zero.
    if (box.llx == box.urx || box.lly == box.ury) {
        throw Failure(Failure::DRAWING, "The template has no size");
    }
    const float a = (x2 - x1) / (box.urx - box.llx);
    const float d = (y2 - y1) / (box.ury - box.lly);
    addTemplate(object, a, 0, 0, d, x1 - a * box.llx, y1 - d * box.lly);
}

void PDFContentByte::addTemplate(PDFTemplate* object, const Rectangle& target) {
    addTemplate(object, target.llx, target.lly, target.urx, target.ury);
}

}  // namespace PDF_Base
