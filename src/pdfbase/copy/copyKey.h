#pragma once

#include <compare>

#include "pdfbase/object/reference.h"

namespace PDF_Base {

class PDFDocImpl;

// Identifies an object of any open document, by the object's number or by its address in memory.
struct CopyKey {
    IndirectObj reference;
    const PDFDocImpl* document = nullptr;
    PDFObject* direct = nullptr;

    auto operator<=>(const CopyKey&) const = default;
};

// Returns the key of an object. When `value` is a reference to the object, the key has the object's number.
// When `value` is the object itself, the key has the object's address in memory.
inline CopyKey keyOf(PDFObject* value, const PDFDocImpl& document) {
    const auto* const reference = objectAs<PDFIndirect>(value);
    return reference ? CopyKey{reference->getReference(), &document, nullptr} : CopyKey{{}, &document, value};
}

}  // namespace PDF_Base
