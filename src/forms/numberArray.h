#pragma once

// Only for this library's sources.

#include <span>

#include "pdfbase/object/array.h"
#include "pdfbase/object/scalars.h"

namespace PDF_Acroform {

inline PDF_Base::PDFSmartPtr<PDF_Base::PDFObjectArray> numberArray(std::span<const float> values) {
    auto array = PDF_Base::makeObject<PDF_Base::PDFObjectArray>();
    for (const float value : values) {
        appendTo(*array, new PDF_Base::PDFNumeric(value));
    }
    return array;
}

}  // namespace PDF_Acroform
