#include "platform/passwordText.h"

#include "platform/textEncoding.h"

namespace quillmark {

std::optional<std::string_view> wholePassword(std::string_view narrow) {
    const std::size_t mark = narrow.find(passwordMark);
    return mark == std::string_view::npos || narrowEncoding() == "UTF-8"
               ? std::nullopt
               : std::optional(narrow.substr(mark + passwordMark.size()));
}

}  // namespace quillmark
