#pragma once

#include <string>
#include <vector>

#include "pdfbase/export.h"

namespace PDF_Base {

class PDFDocument;

// The /Contents, as the file has them, of every signature that the document's form names anywhere: also above
// or below the fields that PDFAcroformList finds, where another reader may show it. Empty for a signature
// without them. Whoever calls a document valid compares these with the signatures that he has checked.
PDFCORE_EXPORT std::vector<std::string> signaturesInForm(PDFDocument& document);

}  // namespace PDF_Base
