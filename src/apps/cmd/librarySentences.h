#pragma once

#include <string>

namespace quillmark::cmd {

// Translates the most common sentences of the libraries within the text into the user's language. The
// libraries give reasons and warnings in English.
std::string inUserLanguage(std::string text);

}  // namespace quillmark::cmd
