#pragma once

#include "portability/cconv.h"

// Decoders and encoders of the Unicode encodings. All of them handle byte-order marks, and those of UTF-8,
// UTF-16 and UCS-4 also language tags. encodeUcs2() can write characters as numeric references, such as
// "&#x1F600;".

namespace quillmark {

void decodeUcs2(CconvContext& context);
void encodeUcs2(CconvContext& context);
void decodeUcs4(CconvContext& context);
void encodeUcs4(CconvContext& context);
void decodeUtf16(CconvContext& context);
void encodeUtf16(CconvContext& context);
void decodeUtf8(CconvContext& context);
void encodeUtf8(CconvContext& context);

}  // namespace quillmark
