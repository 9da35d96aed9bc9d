#include "contents/drawnForm.h"

#include <stdexcept>

#include "pdfbase/document/document.h"
#include "pdfbase/object/stream.h"

namespace PDF_Base {

void DrawnForm::onMakeObjectEvent() {
    if (!getDocument()) {
        throw std::runtime_error("The template has no document");
    }
    const auto stream = makeObject<PDFStream>(new PDFDictionary);
    fillForm(*this, *stream);
    setIndirectReference(*getDocument()->addObject(stream.get()));
}

}  // namespace PDF_Base
