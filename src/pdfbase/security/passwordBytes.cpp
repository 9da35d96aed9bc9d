#include "pdfbase/security/passwordBytes.h"

#include "pdfbase/object/documentEncoding.h"
#include "pdfcommon/protection.h"
#include "platform/passwordText.h"

namespace PDF_Base {

std::string passwordBytes(std::string_view text) {
    constexpr std::size_t limit = PdfCommon::PassWordTD::limit;
    if (const auto letters = quillmark::lettersOfPassword(text)) {
        const icu::UnicodeString units(letters->data(), static_cast<std::int32_t>(letters->size()));
        std::string bytes;
        if (CDocCode().IsPdfDocCode(units, bytes) || bytes.size() >= limit) {
            return bytes.substr(0, limit);
        }
    }
    // When the narrow encoding lacks letters of the password, `text` also has the password in UTF-8.
    return std::string(quillmark::wholePassword(text).value_or(text).substr(0, limit));
}

}  // namespace PDF_Base
