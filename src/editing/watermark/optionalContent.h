#pragma once

// For the library's own sources.

#include "pdfbase/object/reference.h"

namespace PDFWaterMark {

// A new group of optional contents, with the document's own ones left as they are: what names it is seen only
// on the screen, or only in print. Most viewers switch it by themselves. Others only know whether it is on:
// it is when either is wanted.
PDF_Base::PDFSmartPtr<PDF_Base::PDFIndirect> addOptionalContent(PDF_Base::PDFDocument& document,
                                                                bool isViewed, bool isPrinted);

}  // namespace PDFWaterMark
