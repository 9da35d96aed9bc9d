#include "signmodule/records/textConversion.h"

#include <algorithm>

#include "operations/errors.h"
#include "platform/hexText.h"
#include "platform/textEncoding.h"
#include "portability/narrowText.h"

namespace PdfDigSigSub {

namespace {

// The encoding of narrow texts is chosen when the library is loaded, before anybody sets a password.
[[maybe_unused]] const bool encodingChosen = (quillmark::useUtf8WhenUnset(), true);

// Whether letters beyond ASCII have become letters of ASCII. Japanese encodings write a backslash for the yen
// sign.
bool hasOtherLetters(std::u16string_view text, std::string_view narrow) {
    const auto isAscii = [](char16_t c) { return c < 0x80; };
    return std::ranges::count_if(text, isAscii) !=
           std::ranges::count_if(quillmark::narrowToUtf16(narrow), isAscii);
}

}  // namespace

std::string narrowOf(const WynWString& text) {
    return quillmark::utf16ToNarrow(viewOf(text));
}

WynWString wideOf(std::string_view narrow) {
    return quillmark::narrowToUtf16(narrow).c_str();
}

std::string signedTextOf(const WynWString& text) {
    const auto narrow = quillmark::utf16ToWholeNarrow(viewOf(text));
    if (!narrow || hasOtherLetters(viewOf(text), *narrow)) {
        throw QMPlexaCP::QmToolException(
            QMPlexaCP::QM_ERROR_PARAMETER,
            "The encoding " + quillmark::narrowEncoding() +
                ", chosen by PLX_MBCS_ENCODING or LANG, lacks letters of the text.");
    }
    return *narrow;
}

std::u16string hexOf(std::string_view bytes) {
    const std::string digits = quillmark::hexText(
        {reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size()}, quillmark::HexCase::upper);
    return {digits.begin(), digits.end()};
}

}  // namespace PdfDigSigSub
