#include "pdfbase/object/array.h"

namespace PDF_Base {

template <class T>
PDFArray<T>::~PDFArray() {
    if constexpr (std::is_same_v<T, PDFSmartPtr<PDFObject>>) {
        for (const T& element : elements) {
            if (element) {
                element->leaveParent(this);
            }
        }
    }
}

template <class T>
PDFSmartPtr<PDFObject> PDFArray<T>::clone(bool deep) {
    if (!deep) {
        return PDFSmartPtr<PDFObject>(this);
    }
    const auto copy = makeObject<PDFArray<T>>(getType());
    if constexpr (std::is_same_v<T, PDFSmartPtr<PDFObject>>) {
        copy->elements.reserve(elements.size());
        for (const T& element : elements) {
            storeIn(*copy, element ? element->clone(true).get() : nullptr);
        }
    } else {
        copy->elements = elements;
    }
    return copy;
}

template class PDFArray<PDFSmartPtr<PDFObject>>;
template class PDFArray<long>;
template class PDFArray<float>;

void storeIn(PDFObjectArray& array, PDFObject* element) {
    // The smart pointer deletes a new element when the array can't grow.
    array.elements.push_back(PDFSmartPtr<PDFObject>(element));
    if (element) {
        element->setParent(&array);
    }
}

}  // namespace PDF_Base
