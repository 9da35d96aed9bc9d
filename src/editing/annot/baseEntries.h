#pragma once

#include "pdfbase/annotations/annotation.h"
#include "pdfbase/page/pageGeometry.h"

// The entries that all kinds of annotations may have. Writing first reads the present values, and changes
// only the entries whose values differ from the wanted record.

namespace PDF_Base {

// The rectangle in /Rect; zeros when the entry isn't four finite numbers.
RectangleAnnot readRectangle(const PDFAnnotation& annotation, const PageGeometry& geometry,
                             PageGeometry::Placement placement);

AnnotBaseData readBase(const PDFAnnotation& annotation, const PageGeometry& geometry);

// The picture that an annotation gets or keeps.
struct PictureChange {
    float width = 0;  // of the upright picture; 0 when there is none
    float height = 0;
    int turn = 0;  // how the reader sees it: 0, 90, 180 or 270 degrees counterclockwise
    bool isOther = false;
    bool isDrawn = false;
};
// `wanted.type` must be the type that the annotation gets. The rectangle must be finite. When it is new or
// gets another size, the proportions of the picture decide its height. When only the picture is another one,
// the new picture becomes as wide as the old one, as far as the page has room for it. A picture that is drawn
// where nobody would see it gets its own width.
void writeBase(PDFAnnotation& annotation, const PageGeometry& geometry, const AnnotBaseData& wanted,
               bool isNew, const PictureChange& picture);

}  // namespace PDF_Base
