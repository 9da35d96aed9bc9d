// The document's side of /Info.

#include <stdexcept>

#include "pdfbase/document/documentState.h"

namespace PDF_Base {

// Not built yet.
bool PDFDocImpl::getinfoDic(InfoDic&) {
    return false;
}

void PDFDocImpl::setinfoDic(const InfoDic&) {
    throw std::runtime_error("The document information cannot be set yet.");
}

}  // namespace PDF_Base
