#pragma once

#include "portability/cconv.h"

// Decoders and encoders of the Unicode encodings. They handle byte-order marks and language tags, and for
// UCS-2 also numeric character references.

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
