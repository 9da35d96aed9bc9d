#pragma once

#include "pdfbase/annotations/annotation.h"

// What a link does. Places in its document are seen by callers like those of annotations: on the page as its
// reader sees it.

namespace PDF_Base {

LinkAnnot::Action readLinkAction(const PDFAnnotation& link);

// An action that is the one of the link already, or none, leaves its entries alone.
void writeLinkAction(PDFAnnotation& link, const LinkAnnot::Action& wanted);

}  // namespace PDF_Base
