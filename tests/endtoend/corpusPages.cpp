// Prints the page count of a PDF file for scripts/corpus, or "-" for a file that does not load.

#include <iostream>

#include "pdfbase/document/document.h"
#include "platform/textEncoding.h"

namespace {

int load(PDF_Base::PDFDocument& document, const char* path) {
    try {
        return document.load(path);
    } catch (PDF_Base::B_PlexaErr) {
        return PDF_Base::LOAD_NO_PDF;
    }
}

}  // namespace

int main(int argc, char** argv) {
    quillmark::useUtf8WhenUnset();
    if (argc != 2) {
        return 2;
    }
    PDF_Base::PDFDocument document;
    document.acceptLaterVersions();
    if (load(document, argv[1]) != PDF_Base::LOAD_DONE) {
        std::cout << "qpdf_pages\t-\n";
        return 0;
    }
    std::cout << "qpdf_pages\t" << document.getPageNum() << '\n';
}
