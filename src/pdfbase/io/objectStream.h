#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string_view>
#include <utility>
#include <vector>

#include "pdfbase/object/smartPointer.h"

namespace PDF_Base {

class PDFDictionary;
class PDFDocument;
class PDFStream;
class UnpackingBudget;

// Whether a stream with these parameters holds cross references or other objects.
bool isFileStructure(const PDFDictionary* parameters);

// The decoded data of a stream that holds other objects, and its table of numbers and offsets.
class ObjectStream {
public:
    // Returns null when the stream is no object stream, or can't be decoded. Throws a Failure when the budget
    // is used up. The stream itself stays as it is.
    static std::unique_ptr<ObjectStream> read(const PDFStream& stream, UnpackingBudget& budget);

    // Returns the object with this number; null when there is none. When the table has another number at
    // `index`, the first row with the right number counts. The memory for the object is taken from the
    // budget, if there is one.
    PDFSmartPtr<PDFObject> object(unsigned index, unsigned number, PDFDocument* document,
                                  UnpackingBudget* budget) const;

    std::vector<unsigned> numbers() const;  // in the order of the table
    std::string_view text() const;          // the whole decoded data

private:
    using Place = std::pair<unsigned, std::int64_t>;  // number, offset in the data

    std::vector<std::uint8_t> data_;
    std::vector<Place> table_;
    mutable std::map<unsigned, std::size_t> places_;  // finds the row of a number when an index is wrong
};

}  // namespace PDF_Base
