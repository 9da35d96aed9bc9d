#pragma once

#include <string>

namespace quillmark::client {

// Registers the program as the one that the user's desktop starts for links with the scheme "wynsign", by one
// file in the user's data folder; unregisterProgram() deletes that file. Both functions return an empty text
// after a success, and an English sentence with the reason after a failure.
std::string registerProgram(const std::string& program);
std::string unregisterProgram();

}  // namespace quillmark::client
