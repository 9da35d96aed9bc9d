#pragma once

#include <string>

namespace quillmark::client {

// Makes the user's desktop start `program` for links with the scheme "wynsign". For this, registerProgram()
// writes a file into the user's data folder, and unregisterProgram() deletes the file. Both functions return
// an empty text after a success, and an English sentence with the reason after a failure.
std::string registerProgram(const std::string& program);
std::string unregisterProgram();

}  // namespace quillmark::client
