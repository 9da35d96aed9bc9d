#pragma once

#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

#include "pdfbase/object/smartPointer.h"

namespace PDF_Base {

class PDFDocument;
class PDFStream;

// A stream that holds other objects, decoded, with its table of numbers and offsets.
class ObjectStream {
public:
    // Null when the stream is none, or cannot be decoded. The stream itself stays as it is.
    static std::unique_ptr<ObjectStream> read(const PDFStream& stream);

    // The object at this index of the table, if it has this number there.
    PDFSmartPtr<PDFObject> object(unsigned index, unsigned number, PDFDocument* document) const;

    std::vector<unsigned> numbers() const;  // by index

private:
    std::vector<std::uint8_t> data_;
    std::vector<std::pair<unsigned, std::int64_t>> table_;  // number, offset in the data
};

}  // namespace PDF_Base
