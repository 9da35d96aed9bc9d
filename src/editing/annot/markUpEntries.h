#pragma once

#include "pdfbase/annotations/annotation.h"
#include "pdfbase/page/pageGeometry.h"

// The entries of notes, stamps and attached files, and the popup that shows their text. As for the base
// entries, a change is the difference to what reading gives.

namespace PDF_Base {

class PDFPage;

MarkUpAnnot readMarkUp(const PDFAnnotation& annotation, const PageGeometry& geometry);
void writeMarkUp(PDFAnnotation& annotation, const MarkUpAnnot& wanted, const PageGeometry& geometry);

// After the annotation has entered its page: a popup refers to it.
void writePopup(PDFAnnotation& annotation, PDFPage& page, const std::optional<PopUpAnnot>& wanted,
                const PageGeometry& geometry);

// The entries of an annotation that is itself a popup.
PopUpAnnot readPopupEntries(const PDFAnnotation& popup, const PageGeometry& geometry);
void writePopupEntries(PDFAnnotation& popup, const PopUpAnnot& wanted, const PageGeometry& geometry);

}  // namespace PDF_Base
