#pragma once

// For the library's own sources.

#include "pdfbase/signature/byteRange.h"

namespace PDF_Base {

// Whether somebody who reads the document may take the bytes of a signature, which nobody signs, for a part
// of something else: of a page's contents, for example.
bool isReadAsContent(PDFDocument& document, const CheckedByteRange& range);

}  // namespace PDF_Base
