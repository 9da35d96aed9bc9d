#pragma once

#include <unordered_map>

#include "pdfbase/object/reference.h"

namespace PDF_Base {

class PDFDocument;

// The numbers of a document's pages by their references. Pages are looked at once, however many are asked
// for.
class PDFCORE_EXPORT FieldPages {
public:
    explicit FieldPages(PDFDocument* document) : document_(document) {}  // may be null

    // From 1; 0 when there is no such page. Generations don't matter.
    int numberOf(const PDFIndirect* page);

private:
    PDFDocument* document_;
    std::unordered_map<unsigned, int> known_;  // by object number
    int last_ = 0;                             // the last page that was looked at
};

}  // namespace PDF_Base
