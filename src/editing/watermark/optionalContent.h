#pragma once

// For the library's own sources.

#include "pdfbase/object/reference.h"

namespace PDFWaterMark {

// Adds a group of optional contents to the document, and returns a reference to the group. Contents that name
// the new group are seen on the screen only when `isViewed`, and in print only when `isPrinted`. Some viewers
// can't tell the two apart: they show the contents when either is wanted.
PDF_Base::PDFSmartPtr<PDF_Base::PDFIndirect> addOptionalContent(PDF_Base::PDFDocument& document,
                                                                bool isViewed, bool isPrinted);

}  // namespace PDFWaterMark
