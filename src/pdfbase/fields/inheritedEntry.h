#pragma once

// For the project's own sources; not installed.

#include "pdfbase/object/entries.h"

namespace PDF_Base {

// The entry of the field, or of the nearest field above that has such an entry; null when there is none.
template <class T>
T* inheritedEntry(PDFDictionary* field, const PDFName& key, PDFDocument* document) {
    constexpr int deepestTree = 100;  // a circle ends there, too
    for (int level = 0; field && level < deepestTree; ++level) {
        if (auto* const value = entry<T>(field, key, document)) {
            return value;
        }
        field = entry<PDFDictionary>(field, "/Parent", document);
    }
    return nullptr;
}

}  // namespace PDF_Base
