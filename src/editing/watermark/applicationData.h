#pragma once

// For the library's own sources.

#include <string>

namespace PDF_Base {
class PDFDictionary;
class PDFDocument;
}  // namespace PDF_Base

namespace PDFWaterMark {

// A text that an application leaves for itself, under its name and a key. Slashes may be missing.
struct ApplicationData {
    std::string application;
    std::string key;
    std::string text;
};

// Puts it into the /PieceInfo of a page, form or catalog, beside what others have there.
void putApplicationData(PDF_Base::PDFDictionary& holder, const ApplicationData& data,
                        PDF_Base::PDFDocument& document);

}  // namespace PDFWaterMark
