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

}  // namespace PDF_Base
