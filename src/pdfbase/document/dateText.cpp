#include "pdfbase/document/dateText.h"

#include <algorithm>

namespace PDF_Base {

std::string dateIn(const PDFString& string) {
    std::string text(string.bytes());
    if (!string.isPDFDocEncoding()) {
        const std::u16string units = string.text();
        text.assign(units.size(), '?');
        std::transform(units.begin(), units.end(), text.begin(),
                       [](char16_t unit) { return unit < 0x80 ? static_cast<char>(unit) : '?'; });
    }
    return text.substr(0, text.find('\0'));
}

}  // namespace PDF_Base
