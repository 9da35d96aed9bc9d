#pragma once

#include "portability/cconv.h"

namespace quillmark {

class CharsetRegistry;

// Like cconvInitConvert and cconvChgCharset, but for any registry. The functions that convert the text need
// only the context.
KVL_EXPORT int initConvert(const CharsetRegistry& registry, CconvContext& context,
                           const CconvDestAttr* attributes, const char* charset);
KVL_EXPORT int changeCharset(const CharsetRegistry& registry, CconvContext& context,
                             const CconvSourceAttr* attributes, const char* charset);

// Call this function after cconvInitConvert() when the caller's choice of a byte order is only meant for
// Unicode. In UTF-16, UCS-2 and UCS-4 the choice stays. In all other charsets, such as Shift_JIS, the most
// significant byte comes first from now on.
KVL_EXPORT void useByteOrderOfCharset(CconvContext& context);

}  // namespace quillmark
