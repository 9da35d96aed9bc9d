#pragma once

// For the library's own sources.

namespace PDF_Base {

class PDFDictionary;
class PDFDocument;

// Whether a page, a node above it or a form says with the right number of numbers where it shows what.
// Readers take a part of other arrays, or none of it, and show another part of the page.
bool hasPlainShape(PDFDictionary& owner, PDFDocument* document);

}  // namespace PDF_Base
