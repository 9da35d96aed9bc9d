#include "pdfbase/page/pageNumbers.h"

#include "pdfbase/document/documentState.h"

namespace PDF_Base {

int PageNumbers::find(PDFDocImpl& document, const IndirectObj& page, const PDFDocImpl* owner) {
    document.loadPages();
    const auto& pages = document.pages.pageList;
    if (!isKnown_) {
        isKnown_ = true;
        numbers_.clear();
        for (std::size_t i = 0; i < pages.size(); ++i) {
            if (const auto* const reference = objectAs<PDFIndirect>(pages[i]->getPageIndObj())) {
                numbers_.try_emplace({reference->getNumber(), pages[i]->getOwner()->getDocImpl()},
                                     static_cast<int>(i) + 1);
            }
        }
    }
    const auto found = numbers_.find({page.number, owner});
    return found == numbers_.end() ? 0 : found->second;
}

}  // namespace PDF_Base
