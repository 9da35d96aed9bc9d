#pragma once

// For the library's own sources.

#include <functional>
#include <vector>

#include "editing/pages/pageEdit.h"
#include "operations/editing/editItem.h"
#include "operations/editing/editingContext.h"

namespace QMPlexaCP {

// The two editors that make the edits of a list. Both work on the same document.
struct EditedDocument {
    PDFPageEdit::CPDFPageEdit& pages;
    EditingContext& context;
    bool lacksCharacters = false;  // whether the text of the last edit has characters that no font has
};

struct qm_EditItem {
    // Makes the edit. Returns false when this isn't possible.
    using Edit = std::function<bool(EditedDocument&)>;
    std::vector<Edit> edits;
    std::vector<std::shared_ptr<const InputDocument>> files;  // those that the edits attach
};

// Writes the edited document, and returns a warning, usually empty.
[[nodiscard]] std::string editDocument(std::istream& input, const std::string& password, std::ostream& output,
                                       const QmEditItem& edits, const QmFileInfo& settings);

}  // namespace QMPlexaCP
