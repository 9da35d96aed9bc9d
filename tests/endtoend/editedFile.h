#pragma once

#include <cstdio>
#include <filesystem>
#include <string>

#include "editing/outline/olAnnotsEdit.h"
#include "platform/textEncoding.h"

// The main() of a program that scripts/corpus runs for each PDF file of a folder. `edit` edits the document
// in memory, checks what must stay the same, and returns what went wrong. The program prints this text or,
// when nothing went wrong, the length of the file.
inline int editFile(int argumentCount, char** arguments,
                    std::string (*edit)(PDFOLAnnotsEdit::CPdfOLAnnotsEdit& editor)) {
    if (argumentCount != 2) {
        return 2;
    }
    quillmark::useUtf8WhenUnset();
    PDFOLAnnotsEdit::PDFSTATE status = PDFOLAnnotsEdit::STATE_LOAD_ERROR;
    PDFOLAnnotsEdit::CPdfOLAnnotsEdit editor(arguments[1], status, nullptr, 0);
    if (status == PDFOLAnnotsEdit::STATE_LOADED) {  // the test corpus_pages checks which files load
        const std::string problem = edit(editor);
        const std::string length = std::to_string(std::filesystem::file_size(arguments[1]));
        std::printf("bytes\t%s\n", (problem.empty() ? length : problem).c_str());
    }
    return 0;
}
