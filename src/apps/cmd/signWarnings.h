#pragma once

#include <string_view>

#include "apps/cmd/signOptions.h"

namespace quillmark::cmd {

// Call this after the sub-command `operation` has succeeded. Warns of requests that the document doesn't
// fulfil, such as a picture that isn't shown, and of viewers that can't open the document.
void warnOfLosses(const SignSettings& settings, const CommandLine& options, std::string_view operation,
                  Reporter& reporter);

}  // namespace quillmark::cmd
