#pragma once

#include "pdfbase/codecs/jbig2/huffman.h"
#include "pdfbase/export.h"

namespace jbig2 {

// The standard Huffman tables of JBIG2. They have the numbers 1 to 15.
const SharedTable& standardTable(int number);
PDFCORE_EXPORT std::span<const HuffmanLine> standardLines(int number);

}  // namespace jbig2
