#pragma once

#include <map>
#include <utility>
#include <vector>

#include "pdfbase/page/page.h"

namespace PDF_Base {

class PDFDocImpl;

// Tells which number a page has in a document, by its reference: what destinations need. The table follows
// edits of the page list by itself.
class PageNumbers {
public:
    // `owner` is the document that the reference belongs to. The first place counts; 0 when there is none.
    int find(PDFDocImpl& document, const IndirectObj& page, const PDFDocImpl* owner);

private:
    std::vector<PDFSmartPtr<PDFPage>> pages_;  // those in the table
    std::map<std::pair<IndirectObj, const PDFDocImpl*>, int> numbers_;
};

}  // namespace PDF_Base
