#pragma once

#include <compare>

#include "pdfbase/object/reference.h"

namespace PDF_Base {

class PDFDocImpl;

// An object of some open document. One that has no number is told by its address.
struct CopyKey {
    IndirectObj reference;
    const PDFDocImpl* document = nullptr;
    const PDFObject* direct = nullptr;

    auto operator<=>(const CopyKey&) const = default;
};

// For a reference, or the object itself.
inline CopyKey keyOf(PDFObject* value, const PDFDocImpl& document) {
    const auto* const reference = objectAs<PDFIndirect>(value);
    return reference ? CopyKey{reference->getReference(), &document, nullptr} : CopyKey{{}, &document, value};
}

}  // namespace PDF_Base
