#pragma once

#include <string_view>

#include "apps/cmd/reporter.h"

namespace quillmark::cmd {

// Prints the screen for a value's first letter: basic (s), appearance and certificate (c), security and
// output (o) or verification options (v). An empty value prints the usage of -sign. True when an option
// screen was printed.
bool signHelp(std::string_view value, Reporter& reporter);

}  // namespace quillmark::cmd
