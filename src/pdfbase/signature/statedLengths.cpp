// First all objects of the file that are numbers are read, whatever leads to them. For each number that is
// asked for, the places follow that its rows in the cross references name, also those in object streams.

#include "pdfbase/signature/statedLengths.h"

#include <algorithm>
#include <charconv>
#include <limits>
#include <string>
#include <utility>

#include "pdfbase/document/documentState.h"
#include "pdfbase/io/crossReferenceRepair.h"
#include "pdfbase/io/objectParser.h"
#include "pdfbase/io/objectStream.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/signature/signatureHole.h"

namespace PDF_Base {

namespace {

// Stands for a length that can't be determined, and also caps the others, so a stated length of
// 2^48 or more looks the same as an unknown one.
constexpr std::int64_t longest = std::int64_t(1) << 48;
// The key in numbers_ for values whose object number couldn't be read. add() returns them for
// whatever number is asked for.
constexpr unsigned anyNumber = std::numeric_limits<unsigned>::max();

}  // namespace

// The object must be a number, since the result of numberIn() is used unchecked. A value of -5
// gives 0, but -3000000000, which is below the 32-bit range, gives `longest`.
std::int64_t lengthIn(PDFObject* number) {
    const std::int64_t length = numberIn(number)->getInt();
    return length < std::numeric_limits<std::int32_t>::min() ? longest
                                                             : std::clamp<std::int64_t>(length, 0, longest);
}

// Leaves the cursor behind the keyword, where the object's value starts. Other tokens may stand
// between the two integers and the keyword, but no further token is read once the cursor is more
// than 256 bytes behind the position.
bool enterObject(ByteCursor& cursor, std::int64_t position) {
    constexpr std::int64_t farthestKeyword = 256;
    cursor.seek(position);
    std::string token = readInteger(cursor) && readInteger(cursor) ? readToken(cursor) : "";
    while (!token.empty() && !isReadAs(token, "obj") && cursor.position() <= position + farthestKeyword) {
        token = readToken(cursor);
    }
    return isReadAs(token, "obj");
}

void StatedLengths::addValue(unsigned number, ByteCursor& cursor, std::int64_t place) {
    skipSpace(cursor);
    const std::int64_t start = cursor.position();
    const std::string word = readToken(cursor);
    cursor.seek(start);
    bool isAmbiguous = false;
    // The value is read even when its first word rules it out below, because addValues() goes on
    // from where the cursor stops.
    const auto value = readFileObject(cursor, &document_, nullptr, &isAmbiguous);
    // Strings, names, arrays, dictionaries, null and booleans leave no entry. Whatever else isn't
    // a clear number is entered as `longest`.
    if (word.find_first_of("<[/(") == 0 || word == "null" || word == "true" || word == "false") {
        return;
    }
    numbers_[number].push_back(
        {numberIn(value.get()) && !isAmbiguous ? lengthIn(value.get()) : longest, place});
}

void StatedLengths::addValues(unsigned number, std::int64_t place) {
    addValue(number, cursor_, place);
    std::vector<StatedLength> later;
    bool isNumber = true;
    std::string next = readToken(cursor_);
    for (; isNumber && !next.empty() && next != "endobj" && next != "obj"; next = readToken(cursor_)) {
        // When the digits overflow, from_chars() consumes them all but leaves the value unchanged,
        // so a huge number stays `longest`.
        std::int64_t value = longest;
        const char* const end = next.data() + next.size();
        isNumber = std::from_chars(next.data(), end, value).ptr == end;
        if (isNumber || number != anyNumber) {  // what has no number may be anything but an object
            later.push_back({std::clamp<std::int64_t>(isNumber ? value : longest, 0, longest), place});
        }
    }
    // With "5 7 0 obj", the loop collects 7 and 0 behind the value 5 before it meets the keyword.
    // These two are the head of the following object and are dropped.
    later.resize(later.size() -
                 std::min<std::size_t>(next == "obj" ? 2 : 0, later.size()));  // of the next one
    auto& lengths = numbers_[number];
    lengths.insert(lengths.end(), later.begin(), later.end());
}

void StatedLengths::add(unsigned number, std::int64_t position, std::vector<StatedLength>& lengths) {
    const PositionGuard guard(cursor_);
    // The objects are read only once, on the first call, because reading them again would enter
    // their values twice.
    if (!std::exchange(numbersRead_, true)) {
        // addRows() finds the rows of a number by binary search, which needs this order.
        std::ranges::sort(document_.getDocImpl()->source.packedRows);
        for (const FoundObject& object : objects_) {
            readNumberObject(object);
        }
    }
    if (rowsRead_.insert(number).second) {
        addRows(number);
    }
    // This entry depends on the position that the caller asks about, so it goes to the result only
    // and not into numbers_, which later calls use again.
    if (position >= 0 && mayBePacked(number) && isInUse(position)) {
        lengths.push_back({longest, 0});
    }
    for (const unsigned known : {number, anyNumber}) {
        const auto found = numbers_.find(known);
        if (found != numbers_.end()) {
            lengths.insert(lengths.end(), found->second.begin(), found->second.end());
            budget_ -= 64 * static_cast<std::int64_t>(found->second.size());
        }
    }
}

void StatedLengths::readNumberObject(const FoundObject& object) {
    cursor_.seek(object.head < 0 ? object.start : object.head);
    const auto number = object.head < 0 ? std::nullopt : readInteger(cursor_);
    cursor_.seek(object.start);
    skipSpace(cursor_);
    const std::int64_t start = cursor_.position();
    const int c = cursor_.peek();
    // A minus sign counts only when the object's own number is known.
    if (isDecimalDigit(c) || c == '+' || c == '.' || (c == '-' && number)) {
        const auto value = readFileObject(cursor_, &document_);
        if (numberIn(value.get()) || objectAs<PDFIndirect>(value.get())) {
            // The first reading only finds out whether this is a number or a reference.
            // addValues() then starts again at the same place to record it.
            cursor_.seek(start);
            addValues(number ? static_cast<unsigned>(*number) : anyNumber, object.start);
        }
    }
}

void StatedLengths::addValueAt(unsigned number, std::int64_t place) {
    cursor_.seek(place);
    const bool isMeant = readInteger(cursor_) == number;
    // The generation may be 0, since only its presence is tested. When another number or none
    // stands at the place, the row is usable only if the file has no packed objects.
    const bool isKnown = isMeant ? readInteger(cursor_) && readToken(cursor_) == "obj" : !hasPackedObjects();
    budget_ -= cursor_.position() - place;
    // The first object that starts behind the place. The search relies on objects_ being sorted by
    // start.
    const auto next = std::ranges::upper_bound(objects_, place, {}, &FoundObject::start);
    if (!isKnown) {
        numbers_[number].push_back({longest, place});
    } else if (isMeant || next != objects_.end()) {
        const std::int64_t start = isMeant ? cursor_.position() : next->start;
        cursor_.seek(start);
        addValues(number, start);
        budget_ -= cursor_.position() - start;
    }
}

void StatedLengths::addRows(unsigned number) {
    SourceState& source = document_.getDocImpl()->source;
    const XRefEntries& entries = source.xrefEntries;
    bool isPacked = false;  // still; otherwise its container may be gone
    // Starts at generation 0 and visits the rows of all generations of this number.
    for (auto row = entries.lower_bound(IndirectObj(number, 0));
         row != entries.end() && row->first.number == number; ++row) {
        isPacked |= row->second.kind == XRefEntry::IN_OBJECT_STREAM;
        if (row->second.kind == XRefEntry::AT_OFFSET) {
            addValueAt(number, row->second.location);
        }
    }
    const std::span<const PackedRow> rows(
        std::ranges::lower_bound(source.packedRows, number, {}, &PackedRow::number),
        std::ranges::upper_bound(source.packedRows, number, {}, &PackedRow::number));
    for (const PackedRow& row : rows) {
        const auto container = entries.find(IndirectObj(row.container, 0));
        const bool isThere = container != entries.end() && container->second.kind == XRefEntry::AT_OFFSET;
        const std::int64_t place = isThere ? container->second.location : 0;
        // Reading the container also enters the values of its objects in numbers_, so only a
        // mismatch needs an entry here.
        const auto inside = isThere ? readObjectStream(container->first, place) : std::span<const unsigned>();
        // If a row gives index 3 and the container holds 10, 11 and 12, the index is out of range
        // and the length is unknown. An unreadable container has no numbers, so each of its rows
        // ends here, too.
        if ((isThere || isPacked) && (row.index >= inside.size() || inside[row.index] != number)) {
            numbers_[number].push_back({longest, place});
        }
    }
}

std::span<const unsigned> StatedLengths::readObjectStream(const IndirectObj& container, std::int64_t place) {
    const auto [known, isNew] = containers_.try_emplace(container.number);
    // The empty entry made above remains when the container can't be used, so a failure is
    // remembered and not tried again.
    if (!isNew || !enterObject(cursor_, place) || !hasUsualEntries()) {
        return known->second;
    }
    PDFIndirect reference(container);
    const auto* const stream = objectAs<PDFStream>(document_.parseIndirectObj(&reference, true));
    const auto objects =
        stream ? ObjectStream::read(*stream, document_.getDocImpl()->source.unpacking) : nullptr;
    if (objects && objects->isPlain()) {
        known->second = objects->numbers();
        for (unsigned index = 0; index < known->second.size(); ++index) {
            ByteCursor cursor(objects->textAt(index));
            addValue(known->second[index], cursor, place);
        }
    }
    return known->second;
}

// Expects the cursor behind the keyword of the object, where enterObject() leaves it. A name that
// isn't listed, or a nested dictionary, makes the result false.
bool StatedLengths::hasUsualEntries() {
    std::set<std::string> names = {"/Type",        "/ObjStm", "/N",  "/First",  "/Filter",
                                   "/FlateDecode", "/Length", "/DL", "/Extends"};
    const std::int64_t start = cursor_.position();
    bool isUsual = readToken(cursor_) == "<<";
    for (std::string key, token; isUsual && (token = readToken(cursor_)) != ">>";) {
        key = token.starts_with('/') ? token : key;
        // all_of() is true for an empty token, so the end of the input needs its own test;
        // otherwise the loop wouldn't end there.
        const bool isNumber =
            !token.empty() && std::ranges::all_of(token, [](char c) { return isDecimalDigit(c); });
        // Erasing a name lets it occur only once, so a second /Length fails. "/Length 12 0 R"
        // passes, but "/N 12 0 R" fails at the R.
        isUsual = names.erase(token) > 0 || isNumber || token == "[" || token == "]" ||
                  (token == "R" && (key == "/Length" || key == "/Extends"));
    }
    budget_ -= cursor_.position() - start;
    return isUsual;
}

// True when the number has no row, or its first row is free, while the file has packed objects
// that might include it.
bool StatedLengths::mayBePacked(unsigned number) {
    const XRefEntries& entries = document_.getDocImpl()->source.xrefEntries;
    const auto row = entries.lower_bound(IndirectObj(number, 0));
    return (row == entries.end() || row->first.number != number || row->second.kind == XRefEntry::FREE) &&
           hasPackedObjects();
}

bool StatedLengths::isInUse(std::int64_t position) {
    if (inUse_.empty()) {
        // Keeps the set from being empty, so it is built only once even without entries. It also
        // makes position 0 count as used.
        inUse_.insert(0);
        for (const auto& [reference, entry] : document_.getDocImpl()->source.xrefEntries) {
            inUse_.insert(entry.kind == XRefEntry::AT_OFFSET ? entry.location : 0);
        }
    }
    return inUse_.contains(position);
}

bool StatedLengths::hasPackedObjects() {
    if (!hasPacked_) {
        // The input is searched only when no deleted objects are known, and the answer is kept for
        // later calls.
        hasPacked_ = !document_.getDocImpl()->source.deletedObjects.empty() ||
                     !packedObjectsIn(*document_.getIstream()).empty();
    }
    return *hasPacked_;
}

}  // namespace PDF_Base
