// The document's side of its outline.

#include "pdfbase/document/documentState.h"

namespace PDF_Base {

PDFDictionary* PDFDocImpl::getOutlines() {
    PDFDictionary* const catalog = getCatalog();
    return catalog ? objectAs<PDFDictionary>(catalog->getParsedValueOf(owner, "/Outlines")) : nullptr;
}

// There is no editor yet.
PDFOutlineEdit* PDFDocImpl::getOutlineEdit() {
    return nullptr;
}

void PDFDocImpl::setWriteOutlineType(int) {}

PDFTree PDFDocument::getOutlineTree() {
    return impl_->outline.outlineTree;
}

}  // namespace PDF_Base
