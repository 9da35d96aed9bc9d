#pragma once

#include "platform/export.h"

namespace quillmark {

// Loads libcrypto's default and legacy providers, once in the process. Everything that uses libcrypto calls
// this function first. Without the legacy provider, RC2, RC4 and old PKCS#12 files don't work.
QUILLMARK_PLATFORM_EXPORT void startCrypto();

}  // namespace quillmark
