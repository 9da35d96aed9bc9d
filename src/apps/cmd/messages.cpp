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

std::string printable(const PdfDigSigSub::WynWString& text) {
    return text.empty() ? std::string() : toNarrow(printableText(text.c_str()));
}

std::u16string toWide(std::string_view text) {
    return *decodeText(text, narrowEncoding());
}

}  // namespace quillmark::cmd
