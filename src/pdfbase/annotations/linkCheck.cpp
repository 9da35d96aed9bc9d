#include "pdfbase/annotations/linkCheck.h"

#include <set>

#include "pdfbase/annotations/annotation.h"
#include "pdfbase/document/destinations.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/page/annotationRemoval.h"

namespace PDF_Base {

namespace {

class LinkTest {
public:
    explicit LinkTest(PDFDocument& document) : document_(document), pageCount_(document.getPageNum()) {
        for (int number = 1; number <= pageCount_; ++number) {
            const PDFPage* const page = document.getDocImpl()->getPage(number);
            const auto* const reference = page && page->getOwner() == &document
                                              ? objectAs<PDFIndirect>(page->getPageIndObj())
                                              : nullptr;
            if (reference) {
                pages_.insert(reference->getNumber());
            }
        }
    }

    bool isAlive(const PDFAnnotation& annotation) const {
        PDFAnnotation::AnnotsType type = PDFAnnotation::ANNOT_OTHER;
        annotation.getSubtype(type);
        if (type != PDFAnnotation::ANNOT_LINK) {
            return true;
        }
        PDFDictionary* action = nullptr;
        annotation.getAction(action);
        if (!action) {
            return leadsToPage(*annotation.getAnnotDictionary());
        }
        const auto* const kind = objectAs<PDFName>(action->getValueOf("/S"));
        return !kind || *kind != "/GoTo" || leadsToPage(*action);
    }

private:
    // Returns true when the destination is a page of the document, and also when no destination is found.
    bool leadsToPage(PDFDictionary& holder) const {
        const PDFObjectArray* array = destinationArray(&document_, &holder);
        for (const char* const key : {"/D", "/Dest"}) {
            if (!array) {
                PDFObject* const value = entry(&holder, key, &document_);
                PDFObject* const named = findNamedDestination(&document_, value);
                array = destinationArray(&document_, named ? named : value);
            }
        }
        if (!array || array->elements.empty()) {
            return true;
        }
        PDFObject* const first = array->elements[0].get();
        if (const auto* const reference = objectAs<PDFIndirect>(first)) {
            return pages_.contains(reference->getNumber());
        }
        const auto* const number = objectAs<PDFNumeric>(first);
        return number && number->getInt() <= pageCount_;
    }

    PDFDocument& document_;
    int pageCount_;
    std::set<unsigned> pages_;
};

}  // namespace

void PDFCheck::initPagesAnnotation(PDFDocument& document) {
    for (int number = document.getPageNum(); number >= 1; --number) {
        PDFPage* const page = document.getDocImpl()->getPage(number);
        if (page && page->getOwner() == &document) {
            page->initAnnotation();
        }
    }
}

int PDFCheck::removeInvalidAnnotation_Link(PDFDocument& document) {
    const LinkTest test(document);
    for (int number = document.getPageNum(); number >= 1; --number) {
        PDFPage* const page = document.getDocImpl()->getPage(number);
        if (!page || page->getOwner() != &document) {
            continue;
        }
        std::set<const PDFDictionary*> dead;
        for (FilterIterator it = page->beginAnnotations(); it != page->endAnnotation(); ++it) {
            if (!test.isAlive(**it)) {
                dead.insert((*it)->getAnnotDictionary().get());
            }
        }
        eraseAnnotations(*page, dead);
    }
    return 0;
}

}  // namespace PDF_Base
