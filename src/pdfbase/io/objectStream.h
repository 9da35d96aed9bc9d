#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <utility>
#include <vector>

#include "pdfbase/object/smartPointer.h"

namespace PDF_Base {

class PDFDictionary;
class PDFDocument;
class PDFStream;
class UnpackingBudget;

// Whether a stream with these parameters only describes the file it stands in.
bool isFileStructure(const PDFDictionary* parameters);

// A stream that holds other objects, decoded, with its table of numbers and offsets.
class ObjectStream {
public:
    // Null when the stream holds no objects, or can't be decoded. The stream itself stays as it is.
    static std::unique_ptr<ObjectStream> read(const PDFStream& stream, UnpackingBudget& budget);

    // The object with this number: normally at this index of the table, else at the first place that has it.
    // Its memory is taken from the budget, if there is one.
    PDFSmartPtr<PDFObject> object(unsigned index, unsigned number, PDFDocument* document,
                                  UnpackingBudget* budget) const;

    std::vector<unsigned> numbers() const;  // by index

private:
    using Place = std::pair<unsigned, std::int64_t>;  // number, offset in the data

    std::vector<std::uint8_t> data_;
    std::vector<Place> table_;
    mutable std::map<unsigned, std::size_t> places_;  // rows of the table by number; for wrong indices
};

}  // namespace PDF_Base
