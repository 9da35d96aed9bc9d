#pragma once

#include <iosfwd>
#include <span>
#include <string>

#include "apps/axclient/ClientUi.h"

namespace quillmark::client {

// What is printed when a certificate is wanted and no window can be opened.
inline constexpr const char* noCertificateText = "証明書取得エラー。";

// One step of signing in a browser, on files. `words` are those behind the program's name. Gives the exit
// code.
int runClientCommand(std::span<const std::string> words, std::ostream& output, ClientUi& ui);

// The text in the encoding of the user's terminal, and a line end.
void printLine(std::ostream& output, std::string_view text);

}  // namespace quillmark::client
