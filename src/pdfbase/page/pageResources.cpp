#include "pdfbase/page/pageResources.h"
#include "pdfbase/object/entries.h"

namespace PDF_Base {

PageResources::PageResources(PDFDocument* document) : PageResources(document, nullptr) {}

PageResources::PageResources(PDFDocument* document, PDFDictionary* resources)
    : document_(document),
      resources_(resources ? resources : new PDFDictionary),
      fonts_(category("/Font")),
      xObjects_(category("/XObject")) {}

PDFSmartPtr<PDFDictionary> PageResources::category(const PDFName& key) {
    PDFSmartPtr<PDFDictionary> found(entry(resources_.get(), key, document_));
    if (!found) {
        found = PDFDictionary::create();
        resources_->put(key, found.get());
    }
    for (const auto& [name, value] : found->entries()) {
        usedNames_.insert(name);
        const auto* const reference = objectAs<PDFIndirect>(value.get());
        if (reference && (!reference->getDoc() || reference->getDoc() == document_)) {
            referenceNames_.emplace(reference->getReference(), name);
        }
    }
    return found;
}

PDFName PageResources::translateName(const PDFName& wanted) {
    for (int number = 0;; ++number) {
        const std::string name = wanted.text() + std::to_string(number);
        if (usedNames_.insert(name).second) {
            return PDFName(name);
        }
    }
}

PDFName PageResources::add(PDFDictionary& category, const PDFName& wanted, PDFIndirect* reference) {
    const auto known = referenceNames_.find(reference->getReference());
    if (known != referenceNames_.end()) {
        return PDFName(known->second);
    }
    PDFName name = translateName(wanted);
    while (category.getValueOf(name) != nullptr) {
        name = translateName(wanted);  // another object that works on these resources has taken the name
    }
    category.put(name, reference);
    referenceNames_.emplace(reference->getReference(), name.text());
    return name;
}

PDFName PageResources::addFont(const PDFName& wanted, PDFIndirect* reference) {
    return add(*fonts_, wanted, reference);
}

PDFName PageResources::addXObject(const PDFName& wanted, PDFIndirect* reference) {
    return add(*xObjects_, wanted, reference);
}

PDFName PageResources::addGraphicsState(const PDFName& wanted, PDFIndirect* reference) {
    return add(*category("/ExtGState"), wanted, reference);
}

}  // namespace PDF_Base
