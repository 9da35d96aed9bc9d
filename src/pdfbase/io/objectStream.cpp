#include "pdfbase/io/objectStream.h"

#include <algorithm>
#include <sstream>
#include <string_view>

#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/codecs/filterEngine.h"
#include "pdfbase/io/objectParser.h"
#include "pdfbase/io/unpackingBudget.h"
#include "pdfbase/object/stream.h"

namespace PDF_Base {

namespace {

std::string_view textOf(const std::vector<std::uint8_t>& bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

}  // namespace

bool isFileStructure(const PDFDictionary* parameters) {
    return parameters && (parameters->isType(PDFName("/XRef")) || parameters->isType(PDFName("/ObjStm")) ||
                          (!parameters->getValueOf("/Type") && parameters->getValueOf("/N") &&
                           parameters->getValueOf("/First")));
}

std::unique_ptr<ObjectStream> ObjectStream::read(const PDFStream& stream, UnpackingBudget& budget) {
    PDFDictionary* const dictionary = stream.getParam();
    if (!dictionary || (dictionary->getValueOf("/Type") && !dictionary->isType(PDFName("/ObjStm")))) {
        return nullptr;
    }
    auto result = std::make_unique<ObjectStream>();
    std::ostringstream stored;  // a copy, because stream.bytes() would keep the bytes in memory
    stream.copyContentTo(stored);
    const std::string_view bytes = stored.view();
    if (stream.isDecodedStream()) {
        result->data_.assign(bytes.begin(), bytes.end());
    } else {
        PDFFilter filters;
        filters.read(dictionary);
        const auto [outcome, work] =
            CountedDecoding(filters, {reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()},
                            result->data_, std::min(budget.left(), maximumFilterOutput));
        budget.take(work - std::min(work, result->data_.size()));  // the results of all filters but the last
        if (outcome == FILTER_NO_MEMORY) {
            UnpackingBudget::fail();
        }
        if (outcome != FILTER_SUCCESS) {
            return nullptr;
        }
    }
    budget.take(result->data_.size());
    // The table ends where the first object starts; /N is sometimes wrong.
    const std::int64_t first = integerIn(dictionary->getValueOf("/First")).value_or(0);
    const auto size = static_cast<std::int64_t>(result->data_.size());
    ByteCursor cursor(textOf(result->data_));
    while (first <= 0 || cursor.position() < first) {
        const auto number = readInteger(cursor);
        const auto offset = readInteger(cursor);
        if (!number || !offset) {
            break;
        }
        budget.take(UnpackingBudget::smallestObject);
        const bool isInside = *offset >= 0 && *offset < size && first >= 0 && first < size - *offset;
        result->table_.emplace_back(static_cast<unsigned>(*number), isInside ? first + *offset : size);
    }
    return result;
}

std::string_view ObjectStream::text() const {
    return textOf(data_);
}

std::vector<unsigned> ObjectStream::numbers() const {
    std::vector<unsigned> numbers;
    for (const auto& [number, offset] : table_) {
        numbers.push_back(number);
    }
    return numbers;
}

PDFSmartPtr<PDFObject> ObjectStream::object(unsigned index, unsigned number, PDFDocument* document,
                                            UnpackingBudget* budget) const {
    if (index >= table_.size() || table_[index].first != number) {
        if (places_.empty()) {
            for (std::size_t i = 0; i < table_.size(); ++i) {
                places_.emplace(table_[i].first, i);
            }
        }
        const auto place = places_.find(number);
        if (place == places_.end()) {
            return nullptr;
        }
        index = static_cast<unsigned>(place->second);
    }
    const std::int64_t start = table_[index].second;
    ByteCursor cursor(textOf(data_));
    cursor.seek(start);
    auto object = readFileObject(cursor, document, budget);
    if (budget) {
        budget->take(static_cast<std::size_t>(cursor.position() - start));
    }
    return object;
}

}  // namespace PDF_Base
