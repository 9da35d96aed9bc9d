#pragma once

#include "pdfbase/codecs/jbig2/dataView.h"
#include "pdfbase/codecs/jbig2/entropyReader.h"

namespace jbig2 {

// What the arithmetic decoder has learned in one dictionary. A later dictionary can begin with it.
struct LearnedContexts {
    explicit LearnedContexts(Budget& budget) : held(budget, 0) {}
    HeldBytes held;
    Contexts generic;
    Contexts refinement;
};

// The symbols that text is made of, such as letters.
struct SymbolDictionary {
    std::vector<Bitmap> symbols;
    std::shared_ptr<const LearnedContexts> learned;

    // `known` holds the symbols of all dictionaries that the segment refers to. `before` is the last of these
    // dictionaries; null when there is none.
    static SymbolDictionary decodeSegment(DataView data, std::vector<Bitmap> known,
                                          std::vector<SharedTable> tables, const SymbolDictionary* before,
                                          Budget& budget);
};

}  // namespace jbig2
