#pragma once

// For the project's own sources; not installed.

#include <memory>

#include "pdfbase/export.h"

namespace PDF_Base {

class PDFDocument;

// Takes back whatever is done to a document as long as this object lives: changed and new objects, the fonts
// of new texts, the version, and objects that were taken from other documents. So code that changes the
// document for a single output can use the same functions as any other code, and can fail anywhere. The
// destructor needs no memory, and reads nothing from the document's source.
//
// Code that borrows a pointer to a new object has to forget it together with this object. Don't edit pages or
// bookmarks meanwhile: the lists of both aren't taken back.
class PDFCORE_EXPORT PassingChanges {
public:
    explicit PassingChanges(PDFDocument& document);
    ~PassingChanges();
    PassingChanges(const PassingChanges&) = delete;
    PassingChanges& operator=(const PassingChanges&) = delete;

private:
    struct Before;
    std::unique_ptr<Before> before_;
};

}  // namespace PDF_Base
