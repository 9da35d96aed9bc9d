#pragma once

#include <map>
#include <utility>

#include "pdfbase/object/reference.h"

namespace PDF_Base {

class PDFDocImpl;

// Finds the number of a page to which a destination or a field refers. Code that changes the page list, or
// gives a page a reference, has to call forget().
class PageNumbers {
public:
    // The number of the page, or its first number when the document has the page more than once. When the
    // document has only copies of the page, the number of the first copy. 0 when the page isn't there.
    // `owner` is the document that the reference belongs to. The generation of the reference is ignored.
    int find(PDFDocImpl& document, const IndirectObj& page, const PDFDocImpl* owner);
    void forget() { isKnown_ = false; }

private:
    bool isKnown_ = false;
    std::map<std::pair<unsigned, const PDFDocImpl*>, int> numbers_;  // by the pages' object numbers
};

}  // namespace PDF_Base
