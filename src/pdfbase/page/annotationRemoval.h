#pragma once

// For the project's own sources; not installed.

#include <set>

#include "pdfbase/page/page.h"

namespace PDF_Base {

// Erases those annotations of the page's list that have these dictionaries, together with their popups. All
// are erased in one walk through the list. Returns false when none of them is listed.
PDFCORE_EXPORT bool eraseAnnotations(PDFPage& page, const std::set<const PDFDictionary*>& unwanted);

}  // namespace PDF_Base
