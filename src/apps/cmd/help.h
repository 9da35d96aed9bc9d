#pragma once

#include "apps/cmd/options.h"
#include "apps/cmd/reporter.h"

namespace quillmark::cmd {

// Prints a help screen. `command`, such as "-sinfo", is printed in front of Screen::command.
void printScreen(const Screen& screen, Reporter& reporter, std::string_view command = {});

// Prints the options for one kind of settings. The first letter of `value` chooses the kind. Returns false
// when no kind has this letter. When `value` is empty, prints the general help for "-sign" and also returns
// false.
bool signHelp(std::string_view value, Reporter& reporter);

}  // namespace quillmark::cmd
