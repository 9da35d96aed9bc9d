// Prints the page count of a PDF file for scripts/corpus, or "-" for a file that does not load.

#include "loadedFile.h"

int main(int argumentCount, char** arguments) {
    return reportFile(argumentCount, arguments, "qpdf_pages", [](PDF_Base::PDFDocument& document) {
        std::cout << "qpdf_pages\t" << document.getPageNum() << '\n';
    });
}
