#pragma once

// For the library's own sources; not installed.

#include <map>
#include <set>
#include <string>

#include "pdfbase/io/unpackingBudget.h"
#include "pdfbase/object/reference.h"

namespace PDF_Base {

class PDFDictionary;
class PDFDocImpl;
class PDFPage;

// Finds pages outside the page tree. Programs that put documents together often copy links and notes along
// with a second copy of each page that these name. No viewer shows the second copy. But it holds all that the
// page shows, so a deleted page would stay in the file with it.
class StrayPages {
public:
    // `trailer` is the trailer that a save will write.
    StrayPages(PDFDocImpl& document, const PDFDictionary& trailer);

    // Returns the reference itself, unless it names a page outside the page tree. For such a page, returns
    // the page of the document that it is a copy of. Returns an empty reference when that page was deleted,
    // or when it isn't certain which page that is.
    IndirectObj shownFor(const IndirectObj& reference);

private:
    void findPages();
    void addPage(const PDFPage& page, bool isDeleted);
    std::string looksOf(PDFDictionary& page);

    PDFDocImpl& document_;
    std::set<IndirectObj> known_;  // what belongs to the page tree, and templates
    bool arePagesKnown_ = false;
    std::map<std::string, IndirectObj> pages_;  // the document's pages by their looks
    UnpackingBudget limit_;
};

}  // namespace PDF_Base
