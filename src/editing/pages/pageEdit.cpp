/*
 * Changes the pages of a document as wholes: their size, their rotation and their number. An edit
 * finds its page and tests its numbers first, and returns false when either fails. Resizing and
 * deleting also take the page out of `fenced_`, which is keyed by the page's address and must
 * follow such changes.
 */
#include "editing/pages/pageEdit.h"

#include <cmath>
#include <optional>

#include "contents/textFonts.h"
#include "editing/pages/quarterTurns.h"
#include "pdfbase/document/document.h"
#include "pdfbase/page/page.h"
#include "pdfbase/page/pageGeometry.h"

namespace PDFPageEdit {

using PDF_Base::PDFPage;

CPDFPageEdit::CPDFPageEdit(PDF_Base::PDFDocument& document) : document_(document) {}
CPDFPageEdit::~CPDFPageEdit() = default;

bool CPDFPageEdit::setPageSize(int page, float width, float height) {
    PDFPage* const found = document_.getPage(page);
    if (!found || !found->setPageSize(width, height)) {
        return false;
    }
    fenced_.erase(found);  // otherwise the new scale would also apply to what is drawn later
    return true;
}

bool CPDFPageEdit::setPageRotation(int page, int rotation, bool isRelative) {
    PDFPage* const found = document_.getPage(page);
    const std::optional<int> turn = degreesOf(rotation);
    if (!found || !turn) {
        return false;
    }
    // With 270 degrees before and a relative `rotation` of 1, the sum is 270 + 90 = 360, which
    // becomes 0.
    const int before = isRelative ? PDF_Base::PageGeometry(found).rotation() : 0;
    found->setPDFRotation((before + *turn) % 360, false);
    return true;
}

bool CPDFPageEdit::insertBlankPage(int page, float width, float height, int rotation) {
    const std::optional<int> turn = degreesOf(rotation);
    // Infinity would pass the test for > 0, so isfinite() has to refuse it.
    const bool hasSize = std::isfinite(width) && std::isfinite(height) && width > 0 && height > 0;
    return turn && hasSize && page >= 1 && page <= document_.getPageNum() + 1 &&
           document_.insertBlankPage(page, width, height, *turn);
}

bool CPDFPageEdit::deletePage(const unsigned& page) {
    // A number too large for int turns negative here, as 4294967295 becomes -1, and then fails the
    // test for >= 1.
    const int count = document_.getPageNum(), number = static_cast<int>(page);
    // The pointer is fetched before the deletion. Afterwards it serves only as a key and must not
    // be dereferenced.
    const PDFPage* const found = number >= 1 && number <= count ? document_.getPage(number) : nullptr;
    if (!found || count < 2 || !document_.deletePage(number)) {
        return false;
    }
    fenced_.erase(found);  // a new page may get the same address
    return true;
}

void CPDFPageEdit::SetTextAndLineArtCompress(bool compress) {
    document_.SetTextAndLineArtCompress(compress);
}

}  // namespace PDFPageEdit
