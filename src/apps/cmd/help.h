#pragma once

#include "apps/cmd/options.h"
#include "apps/cmd/reporter.h"

namespace quillmark::cmd {

// `command`, as "-sinfo", stands in front of what the screen says of it.
void printScreen(const Screen& screen, Reporter& reporter, std::string_view command = {});

// The options of a kind of settings, by the first letter of `value`; false when there is no such screen.
// For an empty value the sub-commands, and false as well.
bool signHelp(std::string_view value, Reporter& reporter);

}  // namespace quillmark::cmd
