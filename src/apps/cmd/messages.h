#pragma once

#include <string>
#include <string_view>

#include "signmodule/records/choices.h"
#include "signmodule/records/wideString.h"

namespace quillmark::cmd {

// The text in the user's language and in the encoding of narrow texts.
std::string textFor(const PdfDigSigSub::Text& text);

// Convert texts of the command line and the console to and from UTF-16. Never use them for a path.
std::string toNarrow(std::u16string_view text);
std::u16string toWide(std::string_view text);
inline std::string toNarrow(const PdfDigSigSub::WynWString& text) {
    return toNarrow(text.empty() ? std::u16string_view() : std::u16string_view(text.c_str()));
}
// A text from a file, in quotes. Such a text may hold anything: a backslash stands in front of quotes and
// backslashes within it, so that it can't look like several texts.
std::string quoted(const PdfDigSigSub::WynWString& text);
inline PdfDigSigSub::WynWString toWynWString(std::string_view text) {
    return toWide(text).c_str();
}

}  // namespace quillmark::cmd
