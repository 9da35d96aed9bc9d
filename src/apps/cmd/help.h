#pragma once

#include "apps/cmd/options.h"
#include "apps/cmd/reporter.h"

namespace quillmark::cmd {

// Prints a help screen. `command`, such as "-sinfo", stands in front of the screen's own words.
void printScreen(const Screen& screen, Reporter& reporter, std::string_view command = {});

// Prints the options of a kind of settings, which the first letter of `value` chooses; false when there is no
// such screen. For an empty value it prints the sub-commands, and returns false as well.
bool signHelp(std::string_view value, Reporter& reporter);

}  // namespace quillmark::cmd
