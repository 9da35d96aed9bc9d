#pragma once

#include "pdfbase/annotations/annotation.h"

namespace PDF_Base {

// The border of an annotation, which a file states in up to two ways: the dictionary /BS, which newer viewers
// prefer, and the array /Border.

// Stores the border of the annotation in `data`, together with the bits of `data.mask` for borders. When the
// annotation has neither entry, `data` doesn't change.
void readBorder(const PDFAnnotation& annotation, AnnotBaseData& data);

// Writes the border, even when the annotation has the same border already.
void writeBorder(PDFAnnotation& annotation, const AnnotBaseData& data);

bool hasSameBorder(const AnnotBaseData& one, const AnnotBaseData& other);

}  // namespace PDF_Base
