#pragma once

// For the library's own sources.

namespace PDF_Base {

class PDFDictionary;
class PDFDocument;

// Whether what decides how a page, form, picture, pattern, font, annotation or state is shown has values of
// the usual kinds. Readers take other ones for something, or for nothing, and show another page.
bool hasPlainValues(PDFDictionary& owner, PDFDocument* document);

// The same for how contents are packed, and what they call themselves.
bool hasPlainPacking(PDFDictionary& contents, PDFDocument* document);

}  // namespace PDF_Base
