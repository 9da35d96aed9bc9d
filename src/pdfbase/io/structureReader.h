#pragma once

namespace PDF_Base {

class PDFDocImpl;

// Reads what the catalog leads to, as far as the document's load option asks for it: the last step of a load.
// False when the catalog or its page tree is missing.
bool readCatalog(PDFDocImpl& document);

// Fills the page list; does nothing when that happened before.
bool loadPageTree(PDFDocImpl& document);

}  // namespace PDF_Base
