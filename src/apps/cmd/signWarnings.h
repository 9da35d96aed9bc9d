#pragma once

#include <string_view>

#include "apps/cmd/signOptions.h"

namespace quillmark::cmd {

// Warns, after a success of this sub-command, of what was asked for and isn't in the document, and of readers
// that can't open the document.
void warnOfLosses(const SignSettings& settings, const CommandLine& options, std::string_view operation,
                  Reporter& reporter);

}  // namespace quillmark::cmd
