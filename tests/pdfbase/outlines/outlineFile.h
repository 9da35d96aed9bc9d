#pragma once

#include <memory>
#include <sstream>
#include <string>
#include <vector>

#include "pdfbase/document/document.h"
#include "support/pdfBuilder.h"

// A bookmark of a test file.
struct Bookmark {
    int depth;           // 0 for a bookmark that lies in no other bookmark
    std::string title;   // such as "(A)"
    std::string target;  // "/Dest[...]" or "/A<<...>>"
};

// Returns a file with three pages, the objects 3, 5 and 7. The bookmarks are the objects from 101 on, and 100
// is their root. All bookmarks are closed.
PdfBuilder withBookmarks(const std::vector<Bookmark>& bookmarks);

struct LoadedFile {
    explicit LoadedFile(const std::string& bytes);

    std::istringstream source;
    PDF_Base::PDFDocument document;
};

std::string saved(PDF_Base::PDFDocument& document, bool incremental);

// The bookmarks as qpdf reads them, and any faults in them; see listOutline.py.
std::string outlineOf(const std::string& file);
