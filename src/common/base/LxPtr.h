#pragma once

#include <concepts>
#include <cstddef>
#include <utility>

namespace TrelCommon {

// Holds one reference to an LxRCObject, or null.
template <typename Object>
class LxPtr {
public:
    LxPtr() = default;
    LxPtr(std::nullptr_t) {}
    LxPtr(Object* object) : object_(object) {
        if (object_) {
            object_->addRef();
        }
    }
    LxPtr(const LxPtr& other) : LxPtr(other.object_) {}
    LxPtr(LxPtr&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
    template <typename Derived>
    requires std::convertible_to<Derived*, Object*> LxPtr(const LxPtr<Derived>& other) : LxPtr(other.get()) {}
    template <typename Derived>
    requires std::convertible_to<Derived*, Object*> LxPtr(LxPtr<Derived>&& other)
    noexcept : object_(std::exchange(other.object_, nullptr)) {}

    ~LxPtr() {
        if (object_) {
            object_->release();
        }
    }

    // Takes its argument by value, so that the new object is held before the old object is released.
    // Otherwise an old object that owns the new object could delete it.
    LxPtr& operator=(LxPtr other) noexcept {
        std::swap(object_, other.object_);
        return *this;
    }

    Object* get() const { return object_; }
    Object* operator->() const { return object_; }
    Object& operator*() const { return *object_; }
    explicit operator bool() const { return object_ != nullptr; }

    friend bool operator==(const LxPtr& left, const LxPtr& right) { return left.object_ == right.object_; }

private:
    template <typename Other>
    friend class LxPtr;

    Object* object_ = nullptr;
};

}  // namespace TrelCommon
