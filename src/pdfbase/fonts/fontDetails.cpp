#include "pdfbase/fonts/fontDetails.h"

#include <algorithm>

#include "pdfbase/document/document.h"

namespace PDF_Base {

FontDetails::FontDetails(BaseFont* font) : font_(font) {
    if (PDFDocument* const document = font->getDocument()) {
        reference_ = document->addObject(font);
    }
}

PDFString FontDetails::convertToBytes(const icu::UnicodeString& text) {
    PDFString shown = font_->convertToBytes(text);
    if (font_->getFontType() == BaseFont::COMPOSITE_FONT) {
        usedUnits_.insert(usedUnits_.end(), text.getBuffer(), text.getBuffer() + text.length());
    } else {
        for (const char code : shown.bytes()) {
            usedCodes_[static_cast<unsigned char>(code)] = 1;
        }
    }
    return shown;
}

void FontDetails::prepareFont() {
    if (!reference_) {
        return;
    }
    if (font_->getFontType() == BaseFont::COMPOSITE_FONT) {
        font_->writeFont({&usedUnits_});
        return;
    }
    int first = 255;
    int last = 255;
    const auto isUsed = [](char flag) { return flag != 0; };
    const auto begin = std::find_if(usedCodes_.begin(), usedCodes_.end(), isUsed);
    if (begin != usedCodes_.end()) {
        first = static_cast<int>(begin - usedCodes_.begin());
        last = 255 - static_cast<int>(std::find_if(usedCodes_.rbegin(), usedCodes_.rend(), isUsed) -
                                      usedCodes_.rbegin());
    }
    font_->writeFont({first, last, usedCodes_, false});
}

}  // namespace PDF_Base
