#pragma once

#include <iostream>

#include "pdfbase/document/document.h"
#include "platform/textEncoding.h"

// The main() of programs that scripts/corpus runs, once for each PDF file. `report` prints the values of a
// file that loads. For a file that doesn't load, only `name` is printed, with the value "-".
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
        // The file is too short, or reading it failed. It counts as a file that doesn't load.
    }
    if (result == PDF_Base::LOAD_DONE) {
        report(document);
    } else {
        std::cout << name << "\t-\n";
    }
    return 0;
}
