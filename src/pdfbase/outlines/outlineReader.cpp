#include "pdfbase/outlines/outlineReader.h"

namespace PDF_Base {

// Not built yet.
bool readOutlines(PDFDocImpl&) {
    return false;
}

}  // namespace PDF_Base
