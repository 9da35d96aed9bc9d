#pragma once

#include <algorithm>
#include <cstddef>
#include <type_traits>
#include <utility>
#include <vector>

#include "pdfbase/object/smartPointer.h"

namespace PDF_Base {

namespace arrayKinds {

template <class T>
inline constexpr ObjType of = OBJ_ARRAY;
template <>
inline constexpr ObjType of<long> = OBJ_INT_ARRAY;
template <>
inline constexpr ObjType of<float> = OBJ_REAL_ARRAY;

}  // namespace arrayKinds

// An array of objects, integers or reals. Any code may read `elements`. To change an array of a document, use
// appendTo(), insertInto() and eraseFrom(), which mark it as modified. Only storeIn() makes the array the
// parent of a new element.
template <class T>
class PDFCORE_EXPORT PDFArray : public PDFObject {
public:
    explicit PDFArray(ObjType kind = arrayKinds::of<T>) : PDFObject(kind) {}
    PDFArray(const PDFArray&) = delete;
    PDFArray& operator=(const PDFArray&) = delete;
    ~PDFArray() override;

    // A deep clone of a subclass is a plain array of the same kind.
    PDFSmartPtr<PDFObject> clone(bool deep) override;
    static ObjType getStaticType() { return arrayKinds::of<T>; }

    std::vector<T> elements;
};

using PDFObjectArray = PDFArray<PDFSmartPtr<PDFObject>>;

extern template class PDFArray<PDFSmartPtr<PDFObject>>;
extern template class PDFArray<long>;
extern template class PDFArray<float>;

class PDFCORE_EXPORT PDFIntArray : public PDFArray<long> {};

class PDFCORE_EXPORT PDFRealArray : public PDFArray<float> {};

// Four reals in the given order. For a page box, they are x and y of the lower left corner, and x and y of
// the upper right corner.
class PDFCORE_EXPORT PDFRect : public PDFRealArray {
public:
    PDFRect(float first, float second, float third, float fourth) {
        elements = {first, second, third, fourth};
    }
};

// Adds an element and makes the array its parent. Doesn't mark the array as modified, because it is used when
// a file is read.
PDFCORE_EXPORT void storeIn(PDFObjectArray& array, PDFObject* element);

template <class T>
void appendTo(PDFArray<T>& array, std::type_identity_t<T> element) {
    array.elements.push_back(std::move(element));
    array.setModified(true);
}
inline void appendTo(PDFObjectArray& array, PDFObject* element) {
    appendTo(array, PDFSmartPtr<PDFObject>(element));
}

// Inserts an element before the one at `index`, or at the end when there is none at `index`.
template <class T>
void insertInto(PDFArray<T>& array, std::size_t index, std::type_identity_t<T> element) {
    const auto at = static_cast<std::ptrdiff_t>(std::min(index, array.elements.size()));
    array.elements.insert(array.elements.begin() + at, std::move(element));
    array.setModified(true);
}
inline void insertInto(PDFObjectArray& array, std::size_t index, PDFObject* element) {
    insertInto(array, index, PDFSmartPtr<PDFObject>(element));
}

// Removes up to `count` elements from `index` on, as far as there are any.
template <class T>
void eraseFrom(PDFArray<T>& array, std::size_t index, std::size_t count = 1) {
    const std::size_t end =
        index + std::min(count, array.elements.size() - std::min(index, array.elements.size()));
    if (index >= end) {
        return;
    }
    const auto first = array.elements.begin() + static_cast<std::ptrdiff_t>(index);
    const auto last = array.elements.begin() + static_cast<std::ptrdiff_t>(end);
    if constexpr (std::is_same_v<T, PDFSmartPtr<PDFObject>>) {
        std::for_each(first, last, [&array](const T& element) {
            if (element) {
                element->leaveParent(&array);
            }
        });
    }
    array.elements.erase(first, last);
    array.setModified(true);
}

}  // namespace PDF_Base
