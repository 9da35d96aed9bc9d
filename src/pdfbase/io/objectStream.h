#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string_view>
#include <utility>
#include <vector>

#include "pdfbase/object/smartPointer.h"

namespace PDF_Base {

class KeySearch;
class PDFDictionary;
class PDFDocument;
class PDFStream;
class UnpackingBudget;

// Whether a stream with these parameters only describes the file it stands in.
bool isFileStructure(const PDFDictionary* parameters);

// A stream that holds other objects, decoded, with its table of numbers and offsets.
class ObjectStream {
public:
    // Null when the stream is none, or cannot be decoded. The stream itself stays as it is.
    static std::unique_ptr<ObjectStream> read(const PDFStream& stream, UnpackingBudget& budget);

    // The object with this number: normally at this index of the table, else at the first place that has it.
    // Its memory is taken from the budget, if there is one.
    PDFSmartPtr<PDFObject> object(unsigned index, unsigned number, PDFDocument* document,
                                  UnpackingBudget* budget, bool* isAmbiguous = nullptr) const;

    struct Row {
        unsigned index;
        unsigned number;
    };
    // Whether the objects stand where the cross references say, and no others with their numbers elsewhere.
    bool isFoundBy(const std::vector<Row>& rows) const;

    // Whether the table is nothing but numbers, and leads through the objects from the first to the last.
    bool isPlain() const;
    // Of a plain one. It goes a little beyond the start of the next object, as some readers do.
    std::string_view textAt(unsigned index) const;

    bool hasIndex(unsigned index) const { return index < table_.size(); }
    std::vector<unsigned> numbers() const;  // by index
    // Of the objects that the search finds doubtful, or of all.
    std::vector<unsigned> doubtfulNumbers(KeySearch& search, bool all) const;

private:
    using Place = std::pair<unsigned, std::int64_t>;  // number, offset in the data

    std::vector<std::uint8_t> data_;
    std::vector<Place> table_;
    std::int64_t first_ = 0;
    mutable std::map<unsigned, std::size_t> places_;  // in the table, once an index was wrong
};

}  // namespace PDF_Base
