#pragma once

#include <iostream>

#include "pdfbase/document/document.h"
#include "platform/textEncoding.h"

// The main() of a program for scripts/corpus that reads a file. `report` prints the values of a file that
// loads. For a file that doesn't load, only `name` is printed, with the value "-".
inline int reportFile(int argumentCount, char** arguments, const char* name,
                      void (*report)(PDF_Base::PDFDocument& document)) {
    quillmark::useUtf8WhenUnset();
    if (argumentCount != 2) {
        return 2;
    }
    PDF_Base::PDFDocument document;
    document.acceptLaterVersions();
    int result = PDF_Base::LOAD_NO_PDF;
    try {
        result = document.load(arguments[1]);
    } catch (PDF_Base::B_PlexaErr) {
        // the source failed
    }
    if (result == PDF_Base::LOAD_DONE) {
        report(document);
    } else {
        std::cout << name << "\t-\n";
    }
    return 0;
}
