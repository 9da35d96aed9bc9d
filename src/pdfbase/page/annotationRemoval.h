#pragma once

// For the project's own sources; not installed.

#include <set>

#include "pdfbase/page/page.h"

namespace PDF_Base {

// Erases the annotations whose dictionaries are in `unwanted`, together with their popups. Looks for them in
// the list that page.initAnnotation() fills, and goes through this list only once. Returns false when the
// list has none of them.
PDFCORE_EXPORT bool eraseAnnotations(PDFPage& page, const std::set<const PDFDictionary*>& unwanted);

}  // namespace PDF_Base
