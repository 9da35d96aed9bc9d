#pragma once

// For the library's own sources.

#include <map>
#include <utility>

#include "pdfbase/object/smartPointer.h"

namespace PDF_Base {

class PDFDictionary;
class PDFDocument;

// Whether what decides how a page, form, picture, pattern, font, annotation or state is shown has values of
// the usual kinds. Readers take other ones for something, or for nothing, and show another page.
class StatedValues {
public:
    enum class Kind;

    explicit StatedValues(PDFDocument* document) : document_(document) {}

    bool arePlain(PDFDictionary& owner);

private:
    bool isPlain(Kind kind, PDFObject* value, bool mayBeShared);

    PDFDocument* document_;
    // Thousands of owners may share an array with thousands of elements. They stay alive.
    std::map<std::pair<const PDFObject*, Kind>, PDFSmartPtr<PDFObject>> plainArrays_;
};

// The same for how contents are packed, and what they call themselves.
bool hasPlainPacking(PDFDictionary& contents, PDFDocument* document);

}  // namespace PDF_Base
