#pragma once

// For the library's own sources.

#include <string>

namespace QMPlexaCP {

// Returns the sentences of a warning that name the characters, which no installed font has, and say what
// helps.
std::string adviceFor(const std::u16string& missing);

}  // namespace QMPlexaCP
