#pragma once

#include <string>
#include <string_view>

#include "signmodule/records/choices.h"
#include "signmodule/records/wideString.h"

namespace quillmark::cmd {

// The text in the user's language, in the encoding that narrowEncoding() returns.
std::string textFor(const PdfDigSigSub::Text& text);

// toNarrow() and toWide() convert texts of the command line and the console from and to UTF-16. Never use
// these functions for a path.
std::string toNarrow(std::u16string_view text);
std::u16string toWide(std::string_view text);
inline std::string toNarrow(const PdfDigSigSub::WynWString& text) {
    return toNarrow(text.empty() ? std::u16string_view() : std::u16string_view(text.c_str()));
}
// Returns the text as one line in quotes. A backslash stands in front of quotes and backslashes within the
// text.
std::string quoted(const PdfDigSigSub::WynWString& text);
inline PdfDigSigSub::WynWString toWynWString(std::string_view text) {
    return toWide(text).c_str();
}

}  // namespace quillmark::cmd
