#pragma once

#include <iosfwd>
#include <span>
#include <string>

#include "apps/axclient/ClientUi.h"

namespace quillmark::client {

// The text that is printed when the program can't get a certificate, for example because no window can be
// opened.
inline constexpr const char* noCertificateText = "証明書取得エラー。";

// Runs one step of signing for a web page. The step reads and writes files, in place of messages from and to
// the server. `words` is the command line without the program's name. Returns the exit code.
int runClientCommand(std::span<const std::string> words, std::ostream& output, ClientUi& ui);

// Prints the text in the encoding of the user's terminal, and a line end.
void printLine(std::ostream& output, std::string_view text);

}  // namespace quillmark::client
