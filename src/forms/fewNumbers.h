#pragma once

// For the library's own sources.

#include <algorithm>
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

// Returns the left, bottom, right and top edge of a rectangle, whose corners may come in any order. The
// result is empty when there is no rectangle.
inline std::vector<float> edgesOf(PDF_Base::PDFDictionary* dictionary, const char* key,
                                  PDF_Base::PDFDocument* document) {
    const std::vector<float> corners = fewNumbers(dictionary, key, document);
    if (corners.size() != 4) {
        return {};
    }
    const auto [left, right] = std::minmax(corners[0], corners[2]);
    const auto [bottom, top] = std::minmax(corners[1], corners[3]);
    return {left, bottom, right, top};
}

}  // namespace PDF_Acroform
