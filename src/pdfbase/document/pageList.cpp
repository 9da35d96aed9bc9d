// The pages of a document, as callers see them.

#include <utility>

#include "pdfbase/copy/pageCopy.h"
#include "pdfbase/document/articleThreads.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/fields/fieldTree.h"
#include "pdfbase/io/structureReader.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/page/pageMending.h"

namespace PDF_Base {

PageListState::PageListState() = default;
PageListState::~PageListState() = default;

bool PDFDocImpl::loadPages() {
    return source.reader && loadPageTree(*this);
}

PDFPage* PDFDocImpl::getPage(int number) {
    loadPages();
    return number >= 1 && number <= static_cast<int>(pages.pageList.size())
               ? pages.pageList[static_cast<std::size_t>(number) - 1].get()
               : nullptr;
}

void PDFDocImpl::separatePages() {
    if (std::exchange(pages.mayShareAnnotations, false)) {
        try {
            findFieldsAbove(*owner);
        } catch (const Failure&) {
            // Fields that can't be read stay as they are.
        }
        if (!pages.isTreeSound) {
            copyRepeatedPages(*this);
        }
        unshareAnnotations(*this);
    }
}

PDFPage* PDFDocImpl::getOwnPage(int number) {
    separatePages();
    PDFPage* const page = getPage(number);
    if (page && !page->hasOwnDictionary()) {
        ownVersions.takePage(*page);
    }
    return page;
}

// Returns the number of pages in the list. Until the list is loaded, returns the number from setPageNum() if
// there is one. /Count in the file isn't used, because it may be wrong.
int PDFDocImpl::getPageNum() {
    if (!pages.pagesLoaded && pages.pageCount != 0) {
        return pages.pageCount;
    }
    if (source.loadResult == LOAD_DONE) {
        loadPages();
    }
    return static_cast<int>(pages.pageList.size());
}

void PDFDocImpl::setPageNum(int count) {
    pages.pageCount = count;
}

bool PDFDocImpl::getPageSize(float& width, float& height, int number) {
    PDFPage* const page = getPage(number);
    return page && page->getPageSize(width, height);
}

bool PDFDocImpl::isThisPageInDoc(const PDFDocImpl* document, const IndirectObj& page) const {
    return pages.documentPages.count({page, document}) != 0;
}

bool PDFDocImpl::readArticleThreads() {
    if (!pages.threads) {
        pages.threads = std::make_unique<PDFThreadList>(owner);
    }
    return pages.threads->read();
}

}  // namespace PDF_Base
