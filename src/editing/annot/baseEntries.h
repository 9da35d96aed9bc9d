#pragma once

#include "pdfbase/annotations/annotation.h"
#include "pdfbase/page/pageGeometry.h"

// The entries that every annotation has. Both sides see the same record, so a change is the difference
// between what is wanted and what reading gives now; equal groups of fields leave their entries alone.

namespace PDF_Base {

// /Rect; zeros when it isn't four finite numbers.
RectangleAnnot readRectangle(const PDFAnnotation& annotation, const PageGeometry& geometry,
                             PageGeometry::Placement placement);

AnnotBaseData readBase(const PDFAnnotation& annotation, const PageGeometry& geometry);

struct BaseChange {
    bool isNew = false;  // or becomes one of another kind
    // The width divided by the height of the picture, when it gives the rectangle its height; else 0. Used
    // for a rectangle that changes its size.
    float pictureWidth = 0;
    float pictureHeight = 0;
};
// `wanted` has the final type. The rectangle must be finite.
void writeBase(PDFAnnotation& annotation, const PageGeometry& geometry, const AnnotBaseData& wanted,
               const BaseChange& change);

}  // namespace PDF_Base
