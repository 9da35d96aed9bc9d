// The functions of a document for its outline, which is the tree of its bookmarks.

#include "pdfbase/document/documentState.h"
#include "pdfbase/io/structureReader.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/outlines/outlineItem.h"
#include "pdfbase/outlines/outlineReader.h"

namespace PDF_Base {

// Returns null when the document has no outline. In a damaged file, /Outlines may name a page or a node of
// the page tree. Then the result is null, too.
PDFDictionary* PDFDocImpl::getOutlines() {
    auto* const root = entry<PDFDictionary>(getCatalog(), "/Outlines", owner);
    return nameOf(root, "/Type", owner).value_or("").starts_with("/Page") ? nullptr : root;
}

PDFOutlineEdit* PDFDocImpl::getOutlineEdit() {
    return &outline.editor;
}

PDFTree PDFDocument::getOutlineTree() {
    readOutlines(*impl_);
    return impl_->outline.outlineTree;
}

void PDFDocImpl::setWriteOutlineType(int type) {
    outline.editor.setTreatType(type);
}

// Prepares the bookmarks for a save. Unchanged bookmarks are written like any other object. A bookmark may
// refer to its destination by a name. When the whole file is written, the destination itself replaces this
// name, unless the document was loaded without its named destinations.
void PDFDocImpl::prepareOutline(bool incremental) {
    const bool pagesDeleted = (pages.pageEditFlags & PageListState::PAGE_DELETED) != 0;
    if (outline.edited || pagesDeleted || outline.editor.getTreatType() != 0) {
        outline.editor.outPutOutline();
    }
    if (outline.edited) {
        outline.editor.treatOutlineRalations();
    }
    if (incremental) {
        return;
    }
    needNamedDestinations(*this);
    PDFDictionary* const catalog = getCatalog();
    const bool hasNames = !outline.namedDests.empty() || (catalog && catalog->getValueOf("/Dests"));
    if (!outline.namesRead || !hasNames) {
        return;
    }
    readOutlines(*this);
    for (PDFIterator it = outline.outlineTree.begin(); it != outline.outlineTree.end(); ++it) {
        objectAs<PDFOutline>((*it).get())->storeNamedDestination();
    }
}

}  // namespace PDF_Base
