#pragma once

// For the library's own sources.

#include <vector>

#include "pdfbase/object/entries.h"

namespace PDF_Acroform {

// Returns the numbers of an array. They are empty when there is no such array, or when it is longer than any
// real one. In a hostile file, thousands of fields may share one huge array, and reading it for each of them
// would take too long.
inline std::vector<float> fewNumbers(PDF_Base::PDFDictionary* dictionary, const char* key,
                                     PDF_Base::PDFDocument* document) {
    constexpr std::size_t mostNumbers = 256;
    const auto* const list = PDF_Base::entry<PDF_Base::PDFObjectArray>(dictionary, key, document);
    return list && list->elements.size() > mostNumbers
               ? std::vector<float>()
               : PDF_Base::numbersOf(dictionary, key, document).value_or(std::vector<float>());
}

}  // namespace PDF_Acroform
