#pragma once

// For the library's own sources.

#include <functional>
#include <vector>

#include "editing/pages/pageEdit.h"
#include "operations/editing/editItem.h"
#include "operations/editing/editingContext.h"
#include "pdfbase/page/keptDestinations.h"

namespace QMPlexaCP {

// The two editors that make the edits of a list. Both work on the same document.
class EditedDocument {
public:
    explicit EditedDocument(PDF_Base::PDFDocument& document) : pages(document), destinations_(document) {
        context_.attach(document);
    }

    // The editor for bookmarks and annotations. Its edits may change where links and bookmarks lead.
    EditingContext& context() {
        destinations_.forget();
        return context_;
    }

    PDFPageEdit::CPDFPageEdit pages;
    std::u16string missingCharacters;  // those in the text of the last edit that no font has

private:
    EditingContext context_;
    PDF_Base::KeptDestinations destinations_;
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
