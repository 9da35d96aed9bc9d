#pragma once

#include "platform/export.h"

namespace quillmark {

// Loads libcrypto's default and legacy providers, once in the process. Everything that uses libcrypto calls
// it first. Without the legacy provider only what needs it fails (RC2 and RC4, old PKCS#12 files).
QUILLMARK_PLATFORM_EXPORT void startCrypto();

}  // namespace quillmark
