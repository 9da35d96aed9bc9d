// Saving a document.

#include <stdexcept>

#include "pdfbase/document/documentState.h"

namespace PDF_Base {

// Nothing can be written yet.
void PDFDocImpl::save(std::ostream&, bool) {
    throw std::runtime_error("can not write!");
}

void PDFDocImpl::save(const char*, bool) {
    throw std::runtime_error("can not write!");
}

}  // namespace PDF_Base
