#include "pdfbase/io/objectStream.h"

#include <algorithm>
#include <iterator>
#include <sstream>
#include <string_view>

#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/codecs/filterEngine.h"
#include "pdfbase/io/objectParser.h"
#include "pdfbase/io/unpackingBudget.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/syntax/characterClass.h"
#include "pdfbase/syntax/keySearch.h"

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
    std::ostringstream stored;  // read past the stream, which would keep the bytes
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
        budget.take(work - std::min(work, result->data_.size()));  // what was unpacked on the way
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
    result->first_ = first;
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

bool ObjectStream::isFoundBy(const std::vector<Row>& rows) const {
    if (std::ranges::any_of(rows, [this](const Row& row) {
            return row.index < table_.size() && table_[row.index].first != row.number;
        })) {
        return false;
    }
    auto sorted = table_;
    std::ranges::sort(sorted);
    const auto isSameNumber = [](const auto& a, const auto& b) { return a.first == b.first; };
    if (std::ranges::adjacent_find(sorted, isSameNumber) == sorted.end()) {
        return true;
    }
    std::vector<std::int64_t> starts;
    std::ranges::transform(table_, std::back_inserter(starts),
                           [](const auto& place) { return place.second; });
    std::ranges::sort(starts);
    const auto textAt = [&](std::int64_t start) {
        const auto next = std::ranges::upper_bound(starts, start);
        const std::string_view text = textOf(data_).substr(
            static_cast<std::size_t>(start),
            next == starts.end() ? std::string_view::npos : static_cast<std::size_t>(*next - start));
        return text.substr(0, text.find_last_not_of(" \r\n") + 1);
    };
    return std::ranges::all_of(rows, [&](const Row& row) {
        const auto [first, last] =
            std::equal_range(sorted.begin(), sorted.end(), Place(row.number, 0),
                             [](const Place& one, const Place& other) { return one.first < other.first; });
        return std::all_of(first, last, [&, start = first](const Place& place) {
            return textAt(place.second) == textAt(start->second);
        });
    });
}

bool ObjectStream::isPlain() const {
    const auto startsNoLater = [](const Place& one, const Place& next) { return next.second <= one.second; };
    if (table_.empty() || first_ <= 0 || table_.back().second >= std::ssize(data_) ||
        std::ranges::adjacent_find(table_, startsNoLater) != table_.end()) {
        return false;
    }
    const std::string_view text = textOf(data_).substr(0, static_cast<std::size_t>(table_.front().second));
    const auto first = static_cast<std::size_t>(first_);
    return text.find_first_not_of("0123456789 \t\r\n") == text.npos &&
           text.find_first_not_of(" \t\r\n", first) == text.npos &&
           !(isDecimalDigit(text[first - 1]) && isDecimalDigit(data_[first]));
}

std::string_view ObjectStream::textAt(unsigned index) const {
    constexpr std::int64_t longestNumber = 32;
    const std::int64_t start = table_[index].second;
    const std::int64_t end = hasIndex(index + 1) ? table_[index + 1].second : std::ssize(data_);
    return textOf(data_).substr(static_cast<std::size_t>(start),
                                static_cast<std::size_t>(end - start + longestNumber));
}

std::vector<unsigned> ObjectStream::numbers() const {
    std::vector<unsigned> numbers;
    for (const auto& [number, offset] : table_) {
        numbers.push_back(number);
    }
    return numbers;
}

std::vector<unsigned> ObjectStream::doubtfulNumbers(KeySearch& search, bool all) const {
    std::vector<unsigned> numbers;
    std::int64_t budget =
        4 * std::ssize(data_) + 1000;  // where objects lie in each other, the parser has its own
    ByteCursor cursor(textOf(data_));
    for (const auto& [number, start] : table_) {
        cursor.seek(start);
        if (all || budget < 0 || search.isDoubtful(cursor)) {
            numbers.push_back(number);
        }
        budget -= cursor.position() - start;
    }
    return numbers;
}

PDFSmartPtr<PDFObject> ObjectStream::object(unsigned index, unsigned number, PDFDocument* document,
                                            UnpackingBudget* budget, bool* isAmbiguous) const {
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
    auto object = readFileObject(cursor, document, budget, isAmbiguous, Spelling::MEANT);
    if (budget) {
        budget->take(static_cast<std::size_t>(cursor.position() - start));
    }
    return object;
}

}  // namespace PDF_Base
