#pragma once

#include <memory>
#include <sstream>
#include <string>
#include <vector>

#include "pdfbase/document/document.h"
#include "support/pdfBuilder.h"

// A bookmark of a test file: "/Dest[...]" or "/A<<...>>", and how far down it stands.
struct Bookmark {
    int depth;
    std::string title;  // "(A)"
    std::string target;
};

// Three pages (3, 5, 7) and these bookmarks, which are the objects from 101 on; 100 is their root. All are
// closed.
PdfBuilder withBookmarks(const std::vector<Bookmark>& bookmarks);

struct LoadedFile {
    explicit LoadedFile(const std::string& bytes);

    std::istringstream source;
    PDF_Base::PDFDocument document;
};

std::string saved(PDF_Base::PDFDocument& document, bool incremental);

// The bookmarks as qpdf reads them, and its complaints; see listOutline.py.
std::string outlineOf(const std::string& file);
