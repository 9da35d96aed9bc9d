#pragma once

#include <optional>

#include "pdfbase/annotations/annotation.h"
#include "pdfbase/page/pageGeometry.h"

// For the project's own sources. Some annotations are upright for the reader, even when their page is turned.
// There are two ways to do this:
// - The picture is turned against the page. Every viewer shows that.
// - The flag "NoRotate" asks viewers to turn the annotation, around the upper left corner of its rectangle.
//   Some viewers and most printers ignore this flag.
// Stamps and attached files take the first way. Notes need the second, because many viewers turn notes in
// this way even without the flag.

namespace PDF_Base {

// The flags that an annotation needs on a turned page.
PDFCORE_EXPORT unsigned flagsOnTurnedPage(PdfCommon::AnnotsType type, unsigned flags);

// Whether the annotation stays upright or turns with its page. The active area of a link always turns.
PDFCORE_EXPORT PageGeometry::Placement placementOf(PdfCommon::AnnotsType type, unsigned flags);

// How the annotation's picture stands on the page: 0, 90, 180 or 270 degrees counterclockwise. The reader
// sees the picture upright when this angle is the same as the rotation of the page. Returns no value when
// there is no picture, or when there is one for each state, such as "on" and "off".
PDFCORE_EXPORT std::optional<int> turnOfPicture(const PDFAnnotation& annotation);

// Turns all pictures of the annotation counterclockwise, by a multiple of 90 degrees. The annotation gets new
// pictures for this. The old ones don't change, since other annotations may show them, too.
PDFCORE_EXPORT void turnPictures(const PDFAnnotation& annotation, int degrees);

// Adapts an annotation after its page was turned, so that the annotation stays beside the same words. A note
// stays upright for the reader. A stamp or an attached file that was upright is fixed to the page, and turns
// with the page from now on.
void turnWithPage(PDFAnnotation& annotation, const PageGeometry& before, const PageGeometry& after);

}  // namespace PDF_Base
