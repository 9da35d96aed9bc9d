#pragma once

#include "pdfbase/annotations/annotation.h"

// The action of a link. In LinkAnnot::Action, places in the document have the coordinates of the page as its
// reader sees it.

namespace PDF_Base {

LinkAnnot::Action readLinkAction(const PDFAnnotation& link);

// Writes the action. The link stays as it is when it has this action already, or when `wanted` holds no
// action.
void writeLinkAction(PDFAnnotation& link, const LinkAnnot::Action& wanted);

}  // namespace PDF_Base
