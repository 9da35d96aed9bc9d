#pragma once

#include <string>

namespace quillmark::client {

// Registers the program as the one that the user's desktop starts for links with the scheme "wynsign", by one
// file in the user's data folder; unregisterProgram() deletes that file. The result is empty, or an English
// sentence that tells why it failed.
std::string registerProgram(const std::string& program);
std::string unregisterProgram();

}  // namespace quillmark::client
