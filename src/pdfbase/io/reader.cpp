#include "pdfbase/io/reader.h"

#include <fstream>

#include "pdfbase/document/documentState.h"

namespace PDF_Base {

PDFReader::PDFReader(std::istream& source, PDFDocImpl& document) : source_(&source), document_(document) {}

PDFReader::PDFReader(const char* path, PDFDocImpl& document)
    : ownedSource_(std::make_unique<std::ifstream>(path ? path : "", std::ios::binary)),
      source_(ownedSource_.get()),
      document_(document) {}

PDFReader::~PDFReader() = default;

// Nothing is read yet.
int PDFReader::readDocument() {
    return LOAD_NOT_READABLE;
}

PDFObject* PDFReader::loadIndirectObject(const IndirectObj&, bool) {
    return nullptr;
}

}  // namespace PDF_Base
