#include "pdfbase/io/structureReader.h"

#include "pdfbase/document/documentState.h"

namespace PDF_Base {

bool readCatalog(PDFDocImpl& document) {
    PDFDictionary* const catalog = document.getCatalog();
    auto* const root =
        catalog ? objectAs<PDFDictionary>(catalog->getParsedValueOf(document.owner, "/Pages")) : nullptr;
    if (!root) {
        return false;
    }
    const PDFNumeric* const count = numberIn(root->getParsedValueOf(document.owner, "/Count"));
    document.pages.pageCount = count ? static_cast<int>(count->getInt()) : 0;
    return true;
}

// Pages are not read yet.
bool loadPageTree(PDFDocImpl&) {
    return false;
}

}  // namespace PDF_Base
