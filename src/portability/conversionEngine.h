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

}  // namespace quillmark
