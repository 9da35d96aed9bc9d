// Draws on pages, and writes the result to the file PDF. scripts/benchmark-drawing measures this program.
//     bench_drawPages lines COUNT PDF         makes a page with a path of COUNT lines
//     bench_drawPages place PAGE TARGET PDF   draws the first page of the file PAGE on each page of TARGET
#include <cmath>
#include <exception>
#include <iostream>
#include <sstream>
#include <string>
#include <vector>

#include "contents/pageContents.h"
#include "contents/pageForm.h"
#include "pdfbase/document/document.h"
#include "support/pdfBuilder.h"

using namespace PDF_Base;

namespace {

void drawLines(int count, const char* path) {
    std::istringstream blank(PdfBuilder::withPages(1).build());
    PDFDocument document;
    if (document.load(blank) != LOAD_DONE) {
        throw std::runtime_error("no blank page");
    }
    PDFContents contents(&document, 1, Rectangle(200, 100));
    contents.moveTo(100, 50);
    for (int number = 0; number < count; ++number) {
        const auto angle = static_cast<float>(number);
        contents.lineTo(100 + 50 * std::cos(angle), 50 + 50 * std::sin(angle));
    }
    contents.stroke();
    contents.outputContents();
    document.save(path, false);
}

void place(const char* page, const char* file, const char* path) {
    PDFDocument source;
    PDFDocument target;
    if (source.load(page) != LOAD_DONE || target.load(file) != LOAD_DONE) {
        throw std::runtime_error("not a PDF file");
    }
    PDFPageXObject form(&target, source.getPage(1));
    for (int number = 1; number <= target.getPageNum(); ++number) {
        PDFContents contents(&target, number, form.getBoundingBox());
        contents.addTemplate(&form, 0, 0);
        contents.outputContents();
    }
    target.save(path, false);
}

}  // namespace

int main(int count, char** arguments) {
    const std::vector<std::string> given(arguments + 1, arguments + count);
    try {
        if (given.size() == 3 && given[0] == "lines") {
            drawLines(std::stoi(given[1]), arguments[3]);
            return 0;
        }
        if (given.size() == 4 && given[0] == "place") {
            place(arguments[2], arguments[3], arguments[4]);
            return 0;
        }
        std::cerr << "usage: bench_drawPages lines COUNT PDF | place PAGE TARGET PDF\n";
    } catch (const std::exception& failure) {
        std::cerr << failure.what() << '\n';
    }
    return 1;
}
