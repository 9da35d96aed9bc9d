#pragma once

#include <iosfwd>
#include <memory>

#include "editing/outline/export.h"
#include "pdfcommon/sourceSummary.h"

namespace PDF_Base {
class OpenedDocument;
}

namespace PDFOLAnnotsEdit {

// A quick look at a document: the page it opens at, password state, cipher. Copies share the document. When
// the document comes from a stream, this stream must exist as long as the object and its copies.
class PDFOUTLINE_EXPORT CPDFOLEditScreenShow {
public:
    // A null `password` means that there is no password.
    CPDFOLEditScreenShow(const char* path, const unsigned char* password, unsigned int length);
    CPDFOLEditScreenShow(std::istream& source, const unsigned char* password, unsigned int length);

    // Returns true when the document could be opened, and also when only the password was wrong. `info.page`
    // is 0 when the document names no page to open at.
    bool GetScreenInfo(PdfCommon::ScreenInfoTD& info) const;

private:
    std::shared_ptr<PDF_Base::OpenedDocument> source_;
};

}  // namespace PDFOLAnnotsEdit
