/*
 * Makes the form object of a drawing: fillForm() fills a new stream, the document takes it in, and
 * the template keeps the reference that addObject() returns.
 */
#include "contents/drawnForm.h"

#include "pdfbase/document/document.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/object/stream.h"

namespace PDF_Base {

void DrawnForm::onMakeObjectEvent() {
    if (!getDocument()) {
        throw Failure(Failure::DRAWING, "The template has no document");
    }
    const auto stream = makeObject<PDFStream>(new PDFDictionary);
    fillForm(*this, *stream);
    setIndirectReference(*getDocument()->addObject(stream.get()));
}

}  // namespace PDF_Base
