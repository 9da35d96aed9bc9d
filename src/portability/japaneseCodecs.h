#pragma once

#include "portability/cconv.h"

// Decoders and encoders of the Japanese encodings. They know how the bytes of a code are arranged. The tables
// (see conversionTable.h) tell which character a code means. decodeSame() and encodeSame() are for all
// charsets whose texts contain the codes exactly as the tables have them.

namespace quillmark {

void decodeSame(CconvContext& context);
void encodeSame(CconvContext& context);
void decodeShiftJis(CconvContext& context);
void decodeWindows31J(CconvContext& context);
void encodeShiftJis(CconvContext& context);
void decodeEucJp(CconvContext& context);
void encodeEucJp(CconvContext& context);
void decodeEucJpFix(CconvContext& context);
void encodeEucJpFix(CconvContext& context);
void decodeIso2022Jp(CconvContext& context);
void encodeIso2022Jp(CconvContext& context);
void decodeOasysWin(CconvContext& context);
void decodeOasysOnline(CconvContext& context);

}  // namespace quillmark
