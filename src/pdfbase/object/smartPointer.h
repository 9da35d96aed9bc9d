#pragma once

#include <cstddef>
#include <type_traits>
#include <utility>

#include "pdfbase/object/object.h"

namespace PDF_Base {

// Returns the object as a T. Returns null when the object is null, of another kind or of another class. The
// result is a plain pointer, so it doesn't keep the object alive.
template <class T>
T* objectAs(PDFObject* object) {
    if constexpr (std::is_same_v<T, PDFObject>) {
        return object;
    } else {
        // The kind alone doesn't tell the class: subclasses of a dictionary have the same kind.
        return object && object->isA(T::getStaticType()) ? dynamic_cast<T*>(object) : nullptr;
    }
}

// A smart pointer that holds an object: the object lives as long as anybody holds it. Conversions from
// PDFObject are checked: an object of another kind gives null.
template <class T>
class PDFCORE_EXPORT PDFSmartPtr {
public:
    PDFSmartPtr() = default;
    PDFSmartPtr(std::nullptr_t) {}
    explicit PDFSmartPtr(T* object, bool addRef = true) : object_(object) {
        if (object_ && addRef) {
            object_->addRef();
        }
    }
    explicit PDFSmartPtr(PDFObject* object, bool addRef = true) requires(!std::is_same_v<T, PDFObject>)
        : PDFSmartPtr(objectAs<T>(object), addRef) {}

    PDFSmartPtr(const PDFSmartPtr& other) : PDFSmartPtr(other.object_, true) {}
    PDFSmartPtr(PDFSmartPtr&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
    // Takes a pointer to a subclass, which needs no check.
    template <class U>
    requires(std::is_convertible_v<U*, T*> && !std::is_same_v<U, T>) PDFSmartPtr(const PDFSmartPtr<U>& other)
        : PDFSmartPtr(static_cast<T*>(other.get()), true) {}

    ~PDFSmartPtr() { reset(nullptr); }

    PDFSmartPtr& operator=(const PDFSmartPtr& other) { return *this = other.object_; }
    PDFSmartPtr& operator=(PDFSmartPtr&& other) noexcept {
        if (this != &other) {
            reset(std::exchange(other.object_, nullptr));
        }
        return *this;
    }
    PDFSmartPtr& operator=(std::nullptr_t) {
        reset(nullptr);
        return *this;
    }
    PDFSmartPtr& operator=(T* object) {
        if (object != object_) {
            if (object) {
                object->addRef();
            }
            reset(object);
        }
        return *this;
    }
    PDFSmartPtr& operator=(PDFObject* object) requires(!std::is_same_v<T, PDFObject>) {
        return *this = objectAs<T>(object);
    }

    T* get() const { return object_; }
    T* operator->() const { return object_; }
    T& operator*() const { return *object_; }
    explicit operator bool() const { return object_ != nullptr; }
    friend bool operator==(const PDFSmartPtr& a, const PDFSmartPtr& b) { return a.object_ == b.object_; }
    friend bool operator==(const PDFSmartPtr& a, std::nullptr_t) { return a.object_ == nullptr; }

private:
    // The count of the new object already includes this pointer. The old object is released last, because it
    // may own the new object.
    void reset(T* counted) {
        if (T* old = std::exchange(object_, counted)) {
            old->release();
        }
    }

    T* object_ = nullptr;
};

template <class T, class... Arguments>
PDFSmartPtr<T> makeObject(Arguments&&... arguments) {
    return PDFSmartPtr<T>(new T(std::forward<Arguments>(arguments)...), true);
}

}  // namespace PDF_Base
