// Makes a PDF with one page of a picture: bench_picturePage PICTURE PDF. scripts/benchmark-drawing measures
// it.
#include <exception>
#include <iostream>
#include <sstream>
#include <string>

#include "contents/image.h"
#include "pdfbase/document/document.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/page/page.h"
#include "support/pdfBuilder.h"

using namespace PDF_Base;

int main(int count, char** arguments) {
    if (count != 3) {
        std::cerr << "usage: bench_picturePage PICTURE PDF\n";
        return 2;
    }
    try {
        std::istringstream blank(PdfBuilder::withPages(1).build());
        PDFDocument document;
        document.load(blank);
        document.setVersion("%PDF-1.7");
        PDFImage image(&document, arguments[1]);
        PDFPage* const page = document.getPage(1);
        PageResources resources(&document, page->getResource());
        const auto reference = makeObject<PDFIndirect>(image.getIndirectReference());
        const std::string drawing =
            "q 200 0 0 100 0 0 cm " + resources.addXObject("/Im", reference.get()).text() + " Do Q";
        const auto stream = makeObject<PDFStream>(new PDFDictionary);
        stream->setContent(drawing.data(), static_cast<long>(drawing.size()));
        page->addPDFContent(document.addObject(stream.get()).get());
        document.save(arguments[2], false);
    } catch (const std::exception& failure) {
        std::cerr << failure.what() << '\n';
        return 1;
    }
    return 0;
}
