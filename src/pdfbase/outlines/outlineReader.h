#pragma once

namespace PDF_Base {

class PDFDocImpl;

// Reads the bookmarks of the catalog's /Outlines into the document's state, unless they have been read.
// Returns false when the document has no bookmarks.
bool readOutlines(PDFDocImpl& document);

}  // namespace PDF_Base
