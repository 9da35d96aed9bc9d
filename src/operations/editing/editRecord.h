#pragma once

// Only for this library's sources.

#include <functional>
#include <vector>

#include "editing/pages/pageEdit.h"
#include "operations/editing/editItem.h"
#include "operations/editing/editingContext.h"

namespace QMPlexaCP {

// What edits are made on: two editors of one document.
struct EditedDocument {
    PDFPageEdit::CPDFPageEdit& pages;
    EditingContext& context;
};

struct qm_EditItem {
    // False when the edit can't be made.
    using Edit = std::function<bool(EditedDocument&)>;
    std::vector<Edit> edits;
};

void editDocument(std::istream& input, const std::string& password, std::ostream& output,
                  const QmEditItem& edits, const QmFileInfo& settings);

}  // namespace QMPlexaCP
