#pragma once

// For the library's own sources; not installed.

#include <set>
#include <vector>

#include "pdfbase/object/reference.h"

namespace PDF_Base {

class PDFDictionary;
class PDFDocImpl;
class PDFPage;
class UnpackingBudget;

// Many programs write one list of resources for all pages, so pages name pictures that only other pages draw.
// A file that gets only the wanted pages doesn't need these pictures. Forms count as pictures here: they are
// drawings that several pages can use.
//
// Returns the pictures that wanted pages name in their resources, but only unwanted pages draw. When the
// contents of a wanted page can't be read, the page counts as drawing everything that it names. Returns
// nothing when the search fails or would take too long.
std::set<IndirectObj> picturesOnlyOn(PDFDocImpl& document, const std::vector<PDFPage*>& unwanted,
                                     const std::vector<PDFPage*>& wanted);

// Returns a list with those pictures that a page needs of the one in its resources. When the contents of the
// page can't be read, these are all pictures. Returns null when the search fails or would take more than the
// limit, and when the contents are so long that the list hardly matters.
PDFSmartPtr<PDFDictionary> picturesNeededOn(PDFPage& page, PDFDictionary& list, UnpackingBudget& limit);

}  // namespace PDF_Base
