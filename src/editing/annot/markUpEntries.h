#pragma once

#include "pdfbase/annotations/annotation.h"
#include "pdfbase/page/pageGeometry.h"

// The entries that all annotations except links may have, such as title and opacity, and the popup that shows
// their text. Writing changes an entry only when its value in the wanted record differs from the value that
// reading gives.

namespace PDF_Base {

class PDFPage;

MarkUpAnnot readMarkUp(const PDFAnnotation& annotation, const PageGeometry& geometry);
void writeMarkUp(PDFAnnotation& annotation, const MarkUpAnnot& wanted, const PageGeometry& geometry);

// Writes, adds or removes the popup. The annotation must be on its page already, because a new popup refers
// to the annotation.
void writePopup(PDFAnnotation& annotation, PDFPage& page, const std::optional<PopUpAnnot>& wanted,
                const PageGeometry& geometry);

// The entries of an annotation that is itself a popup.
PopUpAnnot readPopupEntries(const PDFAnnotation& popup, const PageGeometry& geometry);
void writePopupEntries(PDFAnnotation& popup, const PopUpAnnot& wanted, const PageGeometry& geometry);

}  // namespace PDF_Base
