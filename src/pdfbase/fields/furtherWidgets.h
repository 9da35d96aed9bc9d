#pragma once

// For the library's own sources; not installed.

#include <map>
#include <vector>

#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/reference.h"

namespace PDF_Base {

class PDFDocImpl;

// Makes copies of widgets show the same fields as the originals. What somebody types into one of them then
// stands in all of them.
class FurtherWidgets {
public:
    explicit FurtherWidgets(PDFDocImpl& document) : document_(document) {}

    void add(const IndirectObj& widget, const PDFSmartPtr<PDFIndirect>& copy) {
        copies_[widget].push_back(copy);
    }
    // Adds the copies to the kids of their fields. Call this function once, when all copies are known.
    void finish();

private:
    PDFDictionary* dictionaryAt(const IndirectObj& reference) const;
    PDFSmartPtr<PDFIndirect> separateField(const IndirectObj& reference, PDFDictionary& widget);
    void addKids(PDFDictionary& field);

    PDFDocImpl& document_;
    std::map<IndirectObj, std::vector<PDFSmartPtr<PDFIndirect>>> copies_;  // by the originals
};

}  // namespace PDF_Base
