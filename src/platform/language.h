#pragma once

#include "platform/export.h"

namespace quillmark {

// True when the first non-empty of LC_ALL, LC_MESSAGES and LANG begins with "ja". The variables are read at
// each call.
QUILLMARK_PLATFORM_EXPORT bool isJapaneseUser();

}  // namespace quillmark
