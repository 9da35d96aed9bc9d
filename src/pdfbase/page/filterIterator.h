#pragma once

#include <list>

#include "pdfbase/export.h"

namespace PDF_Base {

class PDFAnnotation;

// A position in a page's list of annotations, together with the end of this list. The position stays usable
// as long as its annotation is listed, so move on before you erase the annotation. A subclass may skip
// annotations.
class PDFCORE_EXPORT FilterIterator {
public:
    using Position = std::list<PDFAnnotation*>::iterator;
    using ConstPosition = std::list<PDFAnnotation*>::const_iterator;

    FilterIterator() = default;
    FilterIterator(const Position& current, const Position& end) : currentPos(current), endPos(end) {}
    FilterIterator(const FilterIterator&) = default;
    FilterIterator& operator=(const FilterIterator&) = default;
    virtual ~FilterIterator();

    Position& current() { return currentPos; }
    const Position& current() const { return currentPos; }
    Position& end() { return endPos; }
    const Position& end() const { return endPos; }
    FilterIterator& base() { return *this; }
    const FilterIterator& base() const { return *this; }

    PDFAnnotation*& operator*() { return *currentPos; }
    PDFAnnotation* const& operator*() const { return *currentPos; }
    Position operator->() { return currentPos; }
    ConstPosition operator->() const { return currentPos; }

    FilterIterator& operator++() {
        increment();
        return *this;
    }
    FilterIterator operator++(int) {
        FilterIterator before(*this);
        increment();
        return before;
    }
    // Compares the current positions only.
    bool operator==(const FilterIterator& other) const { return currentPos == other.currentPos; }

private:
    virtual void satisfy_predicate();  // called after each step; may skip annotations
    virtual void increment();

    Position currentPos{};
    Position endPos{};
};

}  // namespace PDF_Base
