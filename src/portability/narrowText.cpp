#include "portability/narrowText.h"

#include "platform/textEncoding.h"

namespace quillmark {

std::string utf16ToNarrow(std::u16string_view text) {
    return encodeText(text.substr(0, text.find(u'\0')), narrowEncoding()).value_or(std::string());
}

std::u16string narrowToUtf16(std::string_view text) {
    return decodeText(text.substr(0, text.find('\0')), narrowEncoding()).value_or(std::u16string());
}

}  // namespace quillmark
