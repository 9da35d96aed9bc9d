#pragma once

#include <string>

namespace quillmark::cmd {

// The libraries give reasons and warnings in English. Returns the text with the most common of these
// sentences translated into the user's language.
std::string inUserLanguage(std::string text);

}  // namespace quillmark::cmd
