#pragma once

#include <map>
#include <utility>

#include "pdfbase/object/reference.h"

namespace PDF_Base {

class PDFDocImpl;

// Tells which number a page has in a document, by its reference: what destinations and fields need. Whoever
// changes the page list, or gives a page a reference, calls forget().
class PageNumbers {
public:
    // `owner` is the document that the reference belongs to. The first place counts; 0 when there is none.
    // Generations don't matter.
    int find(PDFDocImpl& document, const IndirectObj& page, const PDFDocImpl* owner);
    void forget() { isKnown_ = false; }

private:
    bool isKnown_ = false;
    std::map<std::pair<unsigned, const PDFDocImpl*>, int> numbers_;  // by the pages' object numbers
};

}  // namespace PDF_Base
