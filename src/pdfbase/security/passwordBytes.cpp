#include "pdfbase/security/passwordBytes.h"

#include "pdfbase/object/documentEncoding.h"
#include "pdfcommon/protection.h"
#include "platform/passwordText.h"
#include "platform/textEncoding.h"

namespace PDF_Base {

std::string passwordBytes(std::string_view text) {
    constexpr std::size_t limit = PdfCommon::PassWordTD::limit;
    // When the narrow encoding lacks letters of the password, `text` also has the password in UTF-8.
    const auto whole = quillmark::wholePassword(text);
    text = whole.value_or(text);
    const auto letters = quillmark::decodeText(text, whole ? "UTF-8" : quillmark::narrowEncoding(),
                                               quillmark::Unmappable::refuse);
    if (letters) {
        const icu::UnicodeString units(letters->data(), static_cast<std::int32_t>(letters->size()));
        std::string bytes;
        if (CDocCode().IsPdfDocCode(units, bytes) || bytes.size() >= limit) {
            return bytes.substr(0, limit);
        }
    }
    return std::string(text.substr(0, limit));
}

}  // namespace PDF_Base
