#pragma once

#include "pdfbase/annotations/annotation.h"

// The action of a link. When the link leads to a place in the document, LinkAnnot::Action gives this place in
// the coordinates of the shown page: the page is turned by its rotation, and the lower left corner of its
// visible area is (0, 0).

namespace PDF_Base {

LinkAnnot::Action readLinkAction(const PDFAnnotation& link);

// Writes the action. The link stays as it is when it has this action already, or when `wanted` holds no
// action.
void writeLinkAction(PDFAnnotation& link, const LinkAnnot::Action& wanted);

}  // namespace PDF_Base
