#pragma once

#include "editing/outline/annotationHandles.h"
#include "editing/outline/olAnnotsEdit.h"
#include "pdfbase/document/openedDocument.h"
#include "pdfbase/document/outputRequest.h"

namespace PDFOLAnnotsEdit {

struct CPdfOLAnnotsEdit::State {
    std::unique_ptr<PDF_Base::OpenedDocument> owned;  // kept even when the document didn't open
    PDF_Base::PDFDocument* document = nullptr;        // null when no document is open
    AnnotationHandles handles;

    PdfCommon::PassWordTypeOU passwordState = PdfCommon::PASSWORD_NONE_FITS;
    PDF_Base::OutputRequest request;
    bool arePermissionsReady = false;

    template <class Input>
    PDFSTATE open(Input& source, const unsigned char* password, unsigned length);
    void edit(PDF_Base::PDFDocument* opened);
    PDF_Base::PDFPage* page(int number) const;
};

}  // namespace PDFOLAnnotsEdit
