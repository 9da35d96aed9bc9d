#pragma once

#include <map>
#include <set>
#include <string>

#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/reference.h"

namespace PDF_Base {

// Gives names to the fonts, XObjects and graphics states that a page's contents use. Several objects of this
// class may work on the same dictionaries at a time: the functions never give a name that stands for another
// object in the same dictionary.
class PDFCORE_EXPORT PageResources {
public:
    explicit PageResources(PDFDocument* document);  // with new, empty resources
    PageResources(PDFDocument* document, PDFDictionary* resources);

    // The wanted name with the first number that makes it new: "/F0", "/F1" ...
    PDFName translateName(const PDFName& wanted);
    // Returns the name to use in the contents. A reference keeps the name that it had when this object was
    // made, or that this object has given it.
    PDFName addFont(const PDFName& wanted, PDFIndirect* reference);
    PDFName addXObject(const PDFName& wanted, PDFIndirect* reference);
    PDFName addGraphicsState(const PDFName& wanted, PDFIndirect* reference);

    PDFDictionary* getResources() const { return resources_.get(); }
    // True when there are fonts; nothing else counts.
    bool hasResources() const { return fonts_->size() > 0; }

private:
    PDFSmartPtr<PDFDictionary> category(const PDFName& key);
    PDFName add(PDFDictionary& category, const PDFName& wanted, PDFIndirect* reference);

    PDFDocument* document_;
    PDFSmartPtr<PDFDictionary> resources_;
    std::set<std::string> usedNames_;
    std::map<IndirectObj, std::string> referenceNames_;
    PDFSmartPtr<PDFDictionary> fonts_;
    PDFSmartPtr<PDFDictionary> xObjects_;
};

}  // namespace PDF_Base
