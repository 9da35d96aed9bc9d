#include "pdfbase/page/pageNumbers.h"

#include "pdfbase/document/documentState.h"

namespace PDF_Base {

int PageNumbers::find(PDFDocImpl& document, const IndirectObj& page, const PDFDocImpl* owner) {
    document.loadPages();
    const auto& pages = document.pages.pageList;
    if (!isKnown_) {
        isKnown_ = true;
        numbers_.clear();
        std::map<std::pair<unsigned, const PDFDocImpl*>, int> copies;  // by the originals
        for (std::size_t i = 0; i < pages.size(); ++i) {
            if (const auto* const reference = objectAs<PDFIndirect>(pages[i]->getPageIndObj())) {
                const PDFDocImpl* const source = pages[i]->getOwner()->getDocImpl();
                const int number = static_cast<int>(i) + 1;
                numbers_.try_emplace({reference->getNumber(), source}, number);
                const auto copy = source->merge.copiedPages.find(reference->getReference());
                if (source != &document && copy != source->merge.copiedPages.end()) {
                    copies.try_emplace({copy->second.original.number, source}, number);
                }
            }
        }
        numbers_.merge(copies);
    }
    const auto found = numbers_.find({page.number, owner});
    return found == numbers_.end() ? 0 : found->second;
}

}  // namespace PDF_Base
