// Makes a PDF file whose only page shows a picture: bench_picturePage PICTURE PDF. scripts/benchmark-drawing
// measures this program.
#include <exception>
#include <iostream>
#include <sstream>

#include "contents/image.h"
#include "contents/pageContents.h"
#include "contents/rectangle.h"
#include "pdfbase/document/document.h"
#include "support/pdfBuilder.h"

using namespace PDF_Base;

// Exits with 2 when the arguments are wrong, and with 1 when the blank document cannot be loaded
// or a step throws, so a script can tell a failed run from a measured one.
int main(int count, char** arguments) {
    if (count != 3) {
        std::cerr << "usage: bench_picturePage PICTURE PDF\n";
        return 2;
    }
    try {
        std::istringstream blank(PdfBuilder::withPages(1).build());
        PDFDocument document;
        if (document.load(blank) != LOAD_DONE) {
            return 1;
        }
        document.setVersion("%PDF-1.7");
        PDFImage image(&document, arguments[1]);
        PDFContents contents(&document, 1, Rectangle(200, 100));
        // The picture gets the same 200 by 100 as the rectangle of the contents, whatever its own
        // proportions are. outputContents() must follow, before save(), or the file would lack the
        // picture.
        contents.addTemplate(&image, 0, 0, 200, 100);
        contents.outputContents();
        document.save(arguments[2], false);
    } catch (const std::exception& failure) {
        std::cerr << failure.what() << '\n';
        return 1;
    }
    return 0;
}
