#pragma once

#include <gtest/gtest.h>

#include <string>

#include "pdfbase/outlines/outlineFile.h"
#include "pdfbase/page/page.h"
#include "support/qpdfCheck.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"
#include "support/texts.h"

// Makes a file whose pages show the texts "A1", "A2" and so on when `name` is "A". All pages inherit the same
// font, which is object 50. The other objects have the numbers that PdfBuilder::withPages() gives them.
inline PdfBuilder textPages(const std::string& name, int count) {
    PdfBuilder pdf = PdfBuilder::withPages(count);
    for (int i = 0; i < count; ++i) {
        pdf.objects[4 + 2 * i] =
            streamObject("", "BT /F 20 Tf 20 40 Td (" + name + std::to_string(i + 1) + ") Tj ET");
    }
    std::string& root = pdf.objects[2];
    root.replace(root.find("<<>>"), 4, "<</Font<</F 50 0 R>>>>");
    pdf.objects[50] = "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>";
    return pdf;
}

inline void addPages(PDF_Base::PDFDocument& target, PDF_Base::PDFDocument& source) {
    for (int i = 1; i <= source.getPageNum(); ++i) {
        EXPECT_TRUE(target.addPage(source.getPage(i)));
    }
}

// Returns the words of a file in the order of its pages, such as "A1 A2 ". Also expects that qpdf finds no
// fault in the file.
inline std::string wordsOf(const std::string& file) {
    expectClean(file);
    const TemporaryFolder folder;
    writeFile(folder.file("a.pdf"), file);
    std::string words = runTool({"pdftotext", folder.file("a.pdf"), "-"}).output;
    std::erase(words, '\f');
    for (std::size_t at = 0; (at = words.find('\n')) != std::string::npos;) {
        words.replace(at, words.find_first_not_of('\n', at) - at, " ");
    }
    return words;
}

// An object of a file as text, found by what it contains.
inline std::string objectWith(const std::string& file, const std::string& searched) {
    const std::size_t at = file.find(searched);
    if (at == std::string::npos) {
        return {};
    }
    const std::size_t start = file.rfind(" obj", at);
    return file.substr(start, file.find("endobj", at) - start);
}
