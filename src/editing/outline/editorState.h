#pragma once

#include "editing/outline/annotationHandles.h"
#include "editing/outline/olAnnotsEdit.h"

namespace PDFOLAnnotsEdit {

struct CPdfOLAnnotsEdit::State {
    std::unique_ptr<PDF_Base::PDFDocument> owned;  // also one that didn't open
    PDF_Base::PDFDocument* document = nullptr;     // only one that did
    AnnotationHandles handles;

    PdfCommon::PassWordTypeOU passwordState = PdfCommon::PASSWORD_NONE_FITS;
    PdfCommon::EncryptOptionTD security;  // as it was read
    bool arePermissionsReady = false;

    void edit(PDF_Base::PDFDocument* opened);
    PDF_Base::PDFPage* page(int number) const;
};

}  // namespace PDFOLAnnotsEdit
