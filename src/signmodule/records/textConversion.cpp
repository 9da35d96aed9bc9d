#include "signmodule/records/textConversion.h"

#include "platform/hexText.h"
#include "portability/narrowText.h"

namespace PdfDigSigSub {

std::string narrowOf(const WynWString& text) {
    return quillmark::utf16ToNarrow(viewOf(text));
}

WynWString wideOf(std::string_view narrow) {
    return quillmark::narrowToUtf16(narrow).c_str();
}

std::u16string hexOf(std::string_view bytes) {
    const std::string digits = quillmark::hexText(
        {reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size()}, quillmark::HexCase::upper);
    return {digits.begin(), digits.end()};
}

}  // namespace PdfDigSigSub
