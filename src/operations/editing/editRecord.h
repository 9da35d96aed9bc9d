#pragma once

// For the library's own sources.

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
    bool lacksCharacters = false;  // whether the page doesn't show all of a text
};

struct qm_EditItem {
    // False when the edit can't be made.
    using Edit = std::function<bool(EditedDocument&)>;
    std::vector<Edit> edits;
};

// Gives a warning, mostly empty.
[[nodiscard]] std::string editDocument(std::istream& input, const std::string& password, std::ostream& output,
                                       const QmEditItem& edits, const QmFileInfo& settings);

}  // namespace QMPlexaCP
