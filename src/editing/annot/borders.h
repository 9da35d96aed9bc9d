#pragma once

#include "pdfbase/annotations/annotation.h"

namespace PDF_Base {

// The border of an annotation, which a file states in up to two ways: the dictionary /BS, which newer viewers
// prefer, and the array /Border.

// Reads the border from /BS, or from /Border when there is no /BS. Stores the border in `data`, and sets the
// bit of this entry in `data.mask`. A /BS that states no border sets no bit, such as one that has only a
// width of 0. When the annotation has neither entry, `data` doesn't change.
void readBorder(const PDFAnnotation& annotation, AnnotBaseData& data);

// Writes the border, even when the annotation has the same border already.
void writeBorder(PDFAnnotation& annotation, const AnnotBaseData& data);

bool hasSameBorder(const AnnotBaseData& one, const AnnotBaseData& other);

}  // namespace PDF_Base
