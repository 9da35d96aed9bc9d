#pragma once

// For the library's own sources.

#include <iosfwd>
#include <string>

namespace PdfDigSigSub {

// Why a document that was refused cannot be used, as an English sentence. `password` may be empty.
std::string inputObstacle(std::istream& input, const char* password);

// Whether readers of the document need this password.
bool isUserPassword(std::istream& input, const char* password);

}  // namespace PdfDigSigSub
