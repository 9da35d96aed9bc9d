#pragma once

// For the library's own sources.

#include <string>

namespace PDF_Base {
class PDFDictionary;
class PDFDocument;
}  // namespace PDF_Base

namespace PDFWaterMark {

// A text that an application stores in a document for its own use, under the application's name and a key.
// The slash in front of the name and the key may be missing.
struct ApplicationData {
    std::string application;
    std::string key;
    std::string text;
};

// Puts the text into the /PieceInfo of a page, form or catalog. The data of other applications stays there.
void putApplicationData(PDF_Base::PDFDictionary& holder, const ApplicationData& data,
                        PDF_Base::PDFDocument& document);

}  // namespace PDFWaterMark
