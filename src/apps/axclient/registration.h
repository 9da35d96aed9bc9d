#pragma once

#include <string>

namespace quillmark::client {

// Makes the program the one that the user's desktop starts for links with the scheme "wynsign", by one file
// in the user's data folder, or takes that back. The result is empty, or an English sentence that tells the
// failure.
std::string registerProgram(const std::string& program);
std::string unregisterProgram();

}  // namespace quillmark::client
