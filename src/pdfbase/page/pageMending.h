#pragma once

// For the library's own sources.

namespace PDF_Base {

class PDFDocImpl;

// Gives a document a new page tree, in which all viewers find its pages. Call document.loadPages() first.
void mendPages(PDFDocImpl& document);
// Makes several pages of a page that the mended tree names several times, so that each of them can be
// changed.
void copyRepeatedPages(PDFDocImpl& document);

// Whether the page tree, or what pages show, refers to objects that are missing or can't be read. A stream
// whose damaged content can't be unpacked counts, too.
bool pagesLackObjects(PDFDocImpl& document);

}  // namespace PDF_Base
