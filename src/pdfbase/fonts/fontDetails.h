#pragma once

#include <array>
#include <vector>

#include "pdfbase/fonts/baseFont.h"
#include "pdfbase/object/reference.h"

namespace PDF_Base {

// A font of a document: the reference to the font, and the characters that were written with it so far.
class PDFCORE_EXPORT FontDetails {
public:
    // Adds the font to its document. Without a document only this object owns the font.
    explicit FontDetails(BaseFont* font);

    // Null without a document.
    PDFSmartPtr<PDFIndirect> getIndirectReference() const { return reference_; }
    BaseFont* getBaseFont() const { return font_.get(); }
    bool isSubset() const { return subset_; }
    void setSubset(bool subset) { subset_ = subset; }

    // Returns the string to show; see BaseFont::convertToBytes().
    PDFString convertToBytes(const icu::UnicodeString& text);
    // Completes the font's objects in the document, so that they suit the text written so far. Every save of
    // the document calls this function.
    void prepareFont();

private:
    PDFSmartPtr<BaseFont> font_;
    PDFSmartPtr<PDFIndirect> reference_;
    std::array<char, 256> usedCodes_{};  // for a simple font: 1 for each code in use
    std::vector<int> usedUnits_;  // for a composite font: the UTF-16 units of all texts, in their order
    bool subset_ = false;
};

}  // namespace PDF_Base
