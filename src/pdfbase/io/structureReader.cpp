#include "pdfbase/io/structureReader.h"

#include "pdfbase/document/documentState.h"

namespace PDF_Base {

bool readCatalog(PDFDocImpl& document) {
    PDFDictionary* const catalog = document.getCatalog();
    return catalog && objectAs<PDFDictionary>(catalog->getParsedValueOf(document.owner, "/Pages"));
}

// Pages are not read yet.
bool loadPageTree(PDFDocImpl&) {
    return false;
}

}  // namespace PDF_Base
