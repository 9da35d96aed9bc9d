#include "platform/passwordText.h"

#include "platform/textEncoding.h"

namespace quillmark {

std::optional<std::string_view> wholePassword(std::string_view narrow) {
    const std::size_t mark = narrow.find(passwordMark);
    return mark == std::string_view::npos || narrowEncoding() == "UTF-8"
               ? std::nullopt
               : std::optional(narrow.substr(mark + passwordMark.size()));
}

std::optional<std::u16string> lettersOfPassword(std::string_view narrow) {
    const auto whole = wholePassword(narrow);
    return decodeText(whole.value_or(narrow), whole ? "UTF-8" : narrowEncoding(), Unmappable::refuse);
}

}  // namespace quillmark
