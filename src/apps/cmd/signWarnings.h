#pragma once

#include <string_view>

#include "apps/cmd/signOptions.h"

namespace quillmark::cmd {

// After a success of this sub-command: what was asked for and isn't in the document, and what readers of the
// document can't do.
void warnOfLosses(const SignSettings& settings, const CommandLine& options, std::string_view operation,
                  Reporter& reporter);

}  // namespace quillmark::cmd
