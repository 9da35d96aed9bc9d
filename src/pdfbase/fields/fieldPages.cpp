#include "pdfbase/fields/fieldPages.h"

#include "pdfbase/document/document.h"
#include "pdfbase/page/page.h"

namespace PDF_Base {

int FieldPages::numberOf(const PDFIndirect* page) {
    if (!page || !document_) {
        return 0;
    }
    const auto found = known_.find(page->getNumber());
    if (found != known_.end()) {
        return found->second;
    }
    while (last_ < document_->getPageNum()) {
        PDFPage* const next = document_->getPage(++last_);
        const auto* const reference = next ? objectAs<PDFIndirect>(next->getPageIndObj()) : nullptr;
        if (!reference) {
            continue;
        }
        known_.emplace(reference->getNumber(), last_);
        if (reference->getNumber() == page->getNumber()) {
            return last_;
        }
    }
    return 0;
}

}  // namespace PDF_Base
