// Stamps the first page of a PDF file onto all pages of another: bench_stampPages MARK PDF OUTPUT.
// scripts/benchmark-drawing measures it.
#include <fstream>
#include <iostream>

#include "editing/watermark/waterMark.h"

int main(int count, char** arguments) {
    if (count != 4) {
        std::cerr << "usage: bench_stampPages MARK PDF OUTPUT\n";
        return 2;
    }
    std::ifstream mark(arguments[1], std::ios::binary), document(arguments[2], std::ios::binary);
    std::ofstream output(arguments[3], std::ios::binary);
    PDFWaterMark::CWaterMark stamp;
    if (!stamp.InitPDF(document, {}, mark, {}, PDFWaterMark::PDF_FILE) ||
        !stamp.AddWaterMark(output, 1, true)) {
        std::cerr << stamp.failure() << '\n';
        return 1;
    }
    return 0;
}
