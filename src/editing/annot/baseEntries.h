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

struct BaseChange {
    bool isNew = false;  // the annotation is new, or changes to another kind
    // The size of the picture; 0 when there is none. When the rectangle is new or gets another size, and when
    // the picture is another one, the proportions of the picture decide the rectangle's height.
    float pictureWidth = 0;
    float pictureHeight = 0;
    bool isOtherPicture = false;
};
// `wanted.type` must be the type that the annotation gets. The rectangle must be finite.
void writeBase(PDFAnnotation& annotation, const PageGeometry& geometry, const AnnotBaseData& wanted,
               const BaseChange& change);

}  // namespace PDF_Base
