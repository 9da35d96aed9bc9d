#include "apps/cmd/messages.h"

#include "platform/language.h"
#include "platform/textEncoding.h"

namespace quillmark::cmd {

std::string textFor(const PdfDigSigSub::Text& text) {
    return isJapaneseUser() ? toNarrow(*decodeText(text.japanese, "UTF-8")) : std::string(text.english);
}

std::string toNarrow(std::u16string_view text) {
    return *encodeText(text, narrowEncoding());
}

std::string quoted(const PdfDigSigSub::WynWString& text) {
    std::u16string result = u"\"";
    for (const char16_t c : text.empty() ? std::u16string() : printableText(text.c_str())) {
        if (c == u'"' || c == u'\\') {
            result += u'\\';
        }
        result += c;
    }
    return toNarrow(result + u'"');
}

std::u16string toWide(std::string_view text) {
    return *decodeText(text, narrowEncoding());
}

}  // namespace quillmark::cmd
