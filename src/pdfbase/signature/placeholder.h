#pragma once

#include <cstddef>

#include "pdfbase/object/originObject.h"

namespace PDF_Base {

// The value of /Contents until the document is signed: "<", zeros, ">" for the signature and blanks for
// /ByteRange. Room that the signature doesn't use reads as zero padding.
PDFCORE_EXPORT PDFSmartPtr<PDFOriginObj> makePlaceholder(std::size_t zeros = 19998);

}  // namespace PDF_Base
