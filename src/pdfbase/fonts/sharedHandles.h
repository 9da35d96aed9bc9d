#pragma once

#include <array>
#include <cstddef>
#include <memory>
#include <string>

namespace PDF_Base {

// Small values that font objects hold and share.

// A pointer whose copies share an object. The last copy deletes the object.
template <class T>
class CountedPtr {
public:
    explicit CountedPtr(T* object) : object_(object) {}
    T* get() const { return object_.get(); }

private:
    std::shared_ptr<T> object_;
};

// An array of one or two dimensions; copies share the elements. With two dimensions, data() returns the
// rows.
template <class T, std::size_t dimensions>
class multi_array;

template <class T>
class multi_array<T, 1> {
public:
    multi_array() : multi_array(0) {}
    explicit multi_array(unsigned extent) : extent_(extent), elements_(new T[extent]()) {}

    T* data() const { return elements_.get(); }
    // Counted from 1: shape(1) is the number of elements.
    unsigned shape(unsigned index) const { return index == 1 ? extent_ : 0; }

private:
    unsigned extent_;
    std::shared_ptr<T[]> elements_;
};

template <class T>
class multi_array<T, 2> {
public:
    multi_array() : multi_array(0, 0) {}
    multi_array(unsigned rows, unsigned columns)
        : extents_{rows, columns}, elements_(new T[std::size_t(rows) * columns]()), rows_(new T*[rows]) {
        for (unsigned row = 0; row < rows; ++row) {
            rows_[row] = elements_.get() + std::size_t(row) * columns;
        }
    }

    T** data() const { return rows_.get(); }
    unsigned shape(unsigned index) const { return index == 1 || index == 2 ? extents_[index - 1] : 0; }

private:
    std::array<unsigned, 2> extents_;
    std::shared_ptr<T[]> elements_;
    std::shared_ptr<T*[]> rows_;
};

struct StringTriple {
    std::string first;
    std::string second;
    std::string third;
};

}  // namespace PDF_Base
