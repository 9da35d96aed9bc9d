#pragma once

// For the library's own sources; not installed.

#include <set>
#include <vector>

#include "pdfbase/object/reference.h"

namespace PDF_Base {

class PDFDocImpl;
class PDFPage;

// The pictures and forms that only the unwanted pages draw. The wanted pages may name them in their
// resources, too, because many programs write one list of resources for all pages. When the contents of a
// wanted page can't be read, the page counts as drawing all that it names.
std::set<IndirectObj> picturesOnlyOn(PDFDocImpl& document, const std::vector<PDFPage*>& unwanted,
                                     const std::vector<PDFPage*>& wanted);

}  // namespace PDF_Base
