#pragma once

namespace PDF_Base {

class PDFDocument;

// The article threads of a document: chains of areas on its pages in their order of reading.
class PDFThreadList {
public:
    explicit PDFThreadList(PDFDocument* document) : document_(document) {}

    bool read() { return document_ == nullptr; }  // not built yet

private:
    PDFDocument* document_;
};

}  // namespace PDF_Base
