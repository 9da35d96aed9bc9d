#include "pdfbase/object/objectText.h"

#include <sstream>

using namespace PDF_Base;

// Reads all objects of a text, and copies each.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const std::string text(reinterpret_cast<const char*>(data), size);
    std::istringstream input(text);
    PDFSmartPtr<PDFObject> object;
    while (readObject(input, object)) {
        if (object) {
            const PDFSmartPtr<PDFObject> copy = object->clone(true);
        }
    }
    PDFDictionary dictionary;
    dictionary.setContent(text.data(), static_cast<long>(text.size()));
    return 0;
}
