#pragma once

#include "pdfbase/object/dictionary.h"

namespace PDF_Base {

class PDFDocImpl;
class PDFPage;

// A copy of the page's dictionary with everything that it inherits; null when there is none.
// `sharesInherited`: for a copy that nobody will change, large values aren't repeated.
PDFSmartPtr<PDFDictionary> completeCopy(PDFPage& page, bool sharesInherited = false);

// The dictionary of a page as another document gets it: with everything that it inherits, below `parent`.
// With `checkLinks`, links to pages that the target doesn't have are left out.
PDFSmartPtr<PDFDictionary> copyPage(PDFPage& page, PDFDocImpl& target, PDFObject* parent, bool checkLinks);

}  // namespace PDF_Base
