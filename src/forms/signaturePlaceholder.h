#pragma once

// Only for this library's sources.

#include <cstdint>
#include <istream>

#include "pdfbase/object/originObject.h"

namespace PDF_Acroform {

// The value of /Contents until the document is signed: "<", zeros, ">" for the signature and blanks for
// /ByteRange. Room that the signature doesn't use reads as zero padding.
PDF_Base::PDFSmartPtr<PDF_Base::PDFOriginObj> makePlaceholder();

// Whether an object begins at this offset of the file, and the first /Contents behind it has an untouched
// placeholder. Only then can the file be signed there.
bool hasPlaceholder(std::istream& file, std::int64_t offset);

}  // namespace PDF_Acroform
