#pragma once

#include <string>

// The text in another encoding, as the C library's iconv converts it; throws when it can't.
std::string iconvText(const char* from, const char* to, const std::string& text);
