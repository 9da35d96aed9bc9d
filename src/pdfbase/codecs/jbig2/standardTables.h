#pragma once

#include "pdfbase/codecs/jbig2/huffman.h"
#include "pdfbase/export.h"

namespace jbig2 {

// The tables B.1 to B.15 of ITU-T T.88, by their numbers from 1 on.
const SharedTable& standardTable(int number);
PDFCORE_EXPORT std::span<const HuffmanLine> standardLines(int number);

}  // namespace jbig2
