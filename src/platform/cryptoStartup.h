#pragma once

#include "platform/export.h"

namespace quillmark {

// Loads libcrypto's default and legacy providers, once in the process. Everything that uses libcrypto calls
// this function first. Without the legacy provider, RC2, RC4 and old PKCS#12 files don't work.
//
// libcrypto then works until the process has ended. That isn't so when a program has already used libcrypto
// before it loads this library with dlopen(): such a program has to stop its threads before it ends.
QUILLMARK_PLATFORM_EXPORT void startCrypto();

}  // namespace quillmark
