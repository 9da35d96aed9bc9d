#pragma once

// For the project's own sources; not installed.

#include <set>

#include "pdfbase/export.h"

namespace PDF_Base {

class PDFDocument;

// Returns the documents whose forms calculate, but didn't do so any more in the file that `document` was last
// saved to with pages of theirs. There, some of their fields were missing, or had to get other names, or
// another document had scripts of the same names.
PDFCORE_EXPORT const std::set<const PDFDocument*>& stoppedForms(const PDFDocument& document);

}  // namespace PDF_Base
