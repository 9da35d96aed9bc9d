#pragma once

// For the library's own sources; not installed.

#include <set>
#include <vector>

#include "pdfbase/object/reference.h"

namespace PDF_Base {

class PDFDocImpl;
class PDFPage;

// Many programs write one list of resources for all pages, so pages name pictures that only other pages draw.
// A file that gets only the wanted pages doesn't need these pictures. Forms count as pictures here: they are
// drawings that several pages can use.
//
// Returns the pictures that wanted pages name in their resources, but only unwanted pages draw. When the
// contents of a wanted page can't be read, the page counts as drawing everything that it names. Returns
// nothing when the search fails or would take too long.
std::set<IndirectObj> picturesOnlyOn(PDFDocImpl& document, const std::vector<PDFPage*>& unwanted,
                                     const std::vector<PDFPage*>& wanted);

}  // namespace PDF_Base
