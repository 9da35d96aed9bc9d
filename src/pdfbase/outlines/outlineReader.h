#pragma once

namespace PDF_Base {

class PDFDocImpl;

// Reads the bookmarks of the catalog's /Outlines into the document's state, once. False when the document has
// no bookmarks.
bool readOutlines(PDFDocImpl& document);

}  // namespace PDF_Base
