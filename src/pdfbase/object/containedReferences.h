#pragma once

// For the library's own sources; not installed.

#include <vector>

#include "pdfbase/object/array.h"
#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/reference.h"
#include "pdfbase/object/stream.h"

namespace PDF_Base {

// Calls `visit` with each reference that stands in the object, however deep. References aren't followed.
template <class Visitor>
void forEachReference(PDFObject* object, Visitor visit) {
    std::vector<PDFObject*> open = {object};
    while (!open.empty()) {
        PDFObject* const value = open.back();
        open.pop_back();
        const auto* const stream = objectAs<PDFStream>(value);
        if (auto* const reference = objectAs<PDFIndirect>(value)) {
            visit(*reference);
        } else if (const auto* const array = objectAs<PDFObjectArray>(value)) {
            for (const auto& element : array->elements) {
                open.push_back(element.get());
            }
        } else if (const auto* const dictionary =
                       stream ? stream->getParam() : objectAs<PDFDictionary>(value)) {
            for (const auto& [key, entry] : dictionary->entries()) {
                if (!stream || key != "/Length") {  // a save writes a number here, never a reference
                    open.push_back(entry.get());
                }
            }
        }
    }
}

}  // namespace PDF_Base
