#pragma once

#include <string>

namespace quillmark::cmd {

// The text with the sentences that people meet most in the user's language. The libraries give reasons and
// warnings in English.
std::string inUserLanguage(std::string text);

}  // namespace quillmark::cmd
