#pragma once

// For the project's own sources; not installed.

#include "pdfbase/export.h"

namespace PDF_Base {

class PDFDocument;

// A page that gets another size takes along all destinations that lead to it. To find them, it looks at every
// link, bookmark and name of the document, which takes long when all pages of a manual are resized. While an
// object of this class lives, they are looked at only once. Code that changes links, bookmarks or names
// meanwhile has to call forget().
class PDFCORE_EXPORT KeptDestinations {
public:
    explicit KeptDestinations(PDFDocument& document);  // the document must outlive this object
    ~KeptDestinations();
    KeptDestinations(const KeptDestinations&) = delete;
    KeptDestinations& operator=(const KeptDestinations&) = delete;

    void forget();

private:
    PDFDocument& document_;
};

}  // namespace PDF_Base
