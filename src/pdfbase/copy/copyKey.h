#pragma once

#include <compare>

#include "pdfbase/object/reference.h"

namespace PDF_Base {

class PDFDocImpl;

// Identifies an object of any open document: by its number, or by its address when it has none.
struct CopyKey {
    IndirectObj reference;
    const PDFDocImpl* document = nullptr;
    const PDFObject* direct = nullptr;

    auto operator<=>(const CopyKey&) const = default;
};

// The key of an object. `value` is a reference to the object, or the object itself.
inline CopyKey keyOf(PDFObject* value, const PDFDocImpl& document) {
    const auto* const reference = objectAs<PDFIndirect>(value);
    return reference ? CopyKey{reference->getReference(), &document, nullptr} : CopyKey{{}, &document, value};
}

}  // namespace PDF_Base
