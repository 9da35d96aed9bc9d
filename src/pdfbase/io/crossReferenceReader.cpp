// The last "startxref" names the newest section. A section is a table with a trailer, which may name a
// cross-reference stream beside it, or such a stream alone; its /Prev leads to the next older one.

#include "pdfbase/io/crossReferenceReader.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <limits>
#include <string_view>
#include <utility>
#include <vector>

#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/codecs/filterEngine.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/io/objectParser.h"
#include "pdfbase/signature/signatureHole.h"
#include "pdfbase/syntax/characterClass.h"

namespace PDF_Base {

namespace {

constexpr std::int64_t shortestSource = 300;
constexpr std::int64_t highestNumber = 8'388'607;

// Numbers far outside the valid range stay there when a row's index is added, without an overflow.
std::int64_t nearby(std::int64_t number) {
    constexpr std::int64_t farOutside = std::int64_t(1) << 48;
    return std::clamp(number, -farOutside, farOutside);
}

// What stands behind the last "startxref" in this part of the source that has a usable number behind it; 0
// when there is none. Others behind it make readers search for objects.
std::int64_t lastStart(ByteCursor& cursor, std::int64_t from, std::int64_t to, bool& hasOthers) {
    constexpr std::string_view keyword = "startxref";
    constexpr std::size_t farthestNumber = 256;  // from the keyword on
    std::string text;
    cursor.seek(from);
    const auto wanted = static_cast<std::size_t>(to - from) + farthestNumber;
    while (text.size() < wanted && cursor.peek() != ByteCursor::atEnd) {
        text += static_cast<char>(cursor.get());
    }
    const auto isRegularAt = [&text](std::size_t at) {
        return at < text.size() && isRegular(static_cast<unsigned char>(text[at]));
    };
    for (std::size_t at = text.rfind(keyword); at != std::string::npos;
         at = at == 0 ? std::string::npos : text.rfind(keyword, at - 1)) {
        const std::size_t end = at + keyword.size();
        if ((at > 0 && isRegularAt(at - 1)) || isRegularAt(end)) {
            continue;
        }
        ByteCursor behind(std::string_view(text).substr(end, farthestNumber));
        const auto start = readInteger(behind);
        if (start && *start > 10) {
            return *start;
        }
        hasOthers = true;
    }
    return 0;
}

}  // namespace

CrossReferenceReader::CrossReferenceReader(ByteCursor& cursor, PDFDocImpl& document,
                                           std::int64_t headerOffset, std::int64_t sourceLength)
    : cursor_(cursor),
      document_(document),
      headerOffset_(headerOffset),
      sourceLength_(sourceLength),
      next_(document.source.xrefEntries.end()) {}

int CrossReferenceReader::findStart() {
    if (sourceLength_ < shortestSource) {
        return LOAD_SOURCE_FAILED;
    }
    // In most files the first look suffices; the others are read backwards, piece by piece.
    std::int64_t to = sourceLength_;
    std::int64_t from = sourceLength_ - shortestSource;
    std::int64_t start = 0;
    while (start == 0 && to > 0) {
        start = lastStart(cursor_, from, to, isOdd_);
        to = from;
        from = std::max<std::int64_t>(0, from - 64 * 1024);
    }
    if (cursor_.failed()) {
        return LOAD_SOURCE_FAILED;
    }
    document_.source.startXref = start;
    previous_ = start;
    return start != 0 ? LOAD_DONE : LOAD_NO_PDF;
}

int CrossReferenceReader::read() {
    const int found = findStart();
    const int result = found == LOAD_DONE ? readSections() : found;
    document_.source.hasOddSections = isOdd_ || result != LOAD_DONE;
    return result;
}

int CrossReferenceReader::readSections() {
    int result = LOAD_DONE;
    while (result == LOAD_DONE && previous_ > 0 && visited_.insert(previous_).second) {
        if (previous_ >= sourceLength_ - headerOffset_) {
            return LOAD_NO_PDF;
        }
        cursor_.seek(previous_ + headerOffset_);
        result = readSection() ? LOAD_DONE : LOAD_NO_PDF;
    }
    return result;
}

bool CrossReferenceReader::readSection() {
    const std::int64_t start = cursor_.position();
    ++section_;
    subsections_.clear();
    document_.source.statedPositions.push_back(start);
    document_.source.sectionPositions.push_back(start);
    const std::string keyword = readToken(cursor_);
    if (keyword == "xref") {
        const std::int64_t blanks = cursor_.position() - start - std::ssize(keyword);
        isOdd_ = isOdd_ || blanks > 1;
        return readTable() && readTrailer();
    }
    cursor_.seek(start);
    const auto number = readInteger(cursor_);
    return number && readStream(previous_, *number);
}

bool CrossReferenceReader::readTable() {
    for (;;) {
        cursor_.skipWhite();
        isOdd_ = isOdd_ || cursor_.peek() == '%' || cursor_.peek() == '+';
        skipSpace(cursor_);
        cursor_.skip('+');
        if (!isDecimalDigit(cursor_.peek()) && cursor_.peek() != '-') {
            return true;
        }
        const auto first = readInteger(cursor_);
        const bool isPlain = cursor_.skip(' ') && isDecimalDigit(cursor_.peek());
        const auto count = readInteger(cursor_);
        if (!first || !count) {
            return false;
        }
        addSubsection(nearby(*first), *count);
        cursor_.skipUntil([](char c) { return c != ' '; });
        const bool isLine = cursor_.peek() == '\r' || cursor_.peek() == '\n';
        isOdd_ = isOdd_ || !isPlain || !isLine;
        cursor_.skipWhite();
        // Some count the bytes of the rows. Where all have 19, nobody can take them for 20.
        std::int64_t rowLength = 0;
        for (std::int64_t i = 0; i < *count; ++i) {
            const std::int64_t start = cursor_.position();
            if (!readRow(nearby(*first) + i)) {
                return false;
            }
            const std::int64_t length = cursor_.position() - start;
            const bool isLast = i + 1 == *count;
            rowLength = i == 0 ? std::clamp<std::int64_t>(length, 19, 20) : rowLength;
            isOdd_ = isOdd_ || (isLast ? length < rowLength : length != rowLength);
        }
    }
}

// With the white space behind it. As the standard has it, a row is "0000000123 00000 n" and two such bytes.
bool CrossReferenceReader::readRow(std::int64_t number) {
    constexpr std::string_view form = "0000000000 00000 ";
    const std::int64_t start = cursor_.position();
    std::int64_t offset = 0, generation = 0;
    std::size_t at = 0;
    for (std::int64_t* value = &offset; at < form.size(); ++at) {
        const int c = cursor_.peek();
        if (form[at] == ' ' ? c != ' ' : !isDecimalDigit(c)) {
            break;
        }
        cursor_.get();
        if (c == ' ') {
            value = &generation;
        } else {
            *value = *value * 10 + (c - '0');
        }
    }
    if (at < form.size()) {
        isOdd_ = true;
        cursor_.seek(start);
        const auto statedOffset = readInteger(cursor_);
        const auto statedGeneration = readInteger(cursor_);
        if (!statedOffset || !statedGeneration) {
            return false;
        }
        offset = *statedOffset;
        generation = *statedGeneration;
        skipSpace(cursor_);
    }
    const int type = cursor_.get();
    if (type == ByteCursor::atEnd) {
        return false;
    }
    isOdd_ = isOdd_ || (type != 'n' && type != 'f') || !isWhite(cursor_.peek());
    cursor_.skipWhite();
    if (type == 'f') {
        freed_.push_back(number);
    }
    const bool isUsed = type != 'f' && offset > 0;
    addRow(number, generation, isUsed ? XRefEntry::AT_OFFSET : -1, offset, 0);
    return true;
}

bool CrossReferenceReader::readTrailer() {
    if (readToken(cursor_) != "trailer") {
        return false;
    }
    const auto object =
        readFileObject(cursor_, document_.owner, nullptr, &document_.source.hasDoubtfulSections);
    PDFSmartPtr<PDFDictionary> trailer(object.get());
    if (!trailer) {
        isOdd_ = true;
        trailer = makeObject<PDFDictionary>();
    }
    keepTrailer(trailer);
    document_.source.hasClassicTrailer = true;
    // Objects that old readers are not to see. What the table says comes first.
    const std::int64_t beside = integerIn(trailer->getValueOf("/XRefStm")).value_or(0);
    if (beside > 0 && beside < sourceLength_ - headerOffset_ && visited_.insert(beside).second) {
        const std::int64_t older = previous_;
        document_.source.statedPositions.push_back(beside + headerOffset_);
        document_.source.sectionPositions.push_back(beside + headerOffset_);
        cursor_.seek(beside + headerOffset_);
        const auto number = readInteger(cursor_);
        isBesideTable_ = true;
        subsections_.clear();
        std::ranges::sort(freed_);
        const bool isRead = number && readStream(beside, *number);
        isBesideTable_ = false;
        isOdd_ = isOdd_ || !isRead;
        previous_ = older;
    }
    deleted_.insert(freed_.begin(), freed_.end());
    freed_.clear();
    return true;
}

// The document keeps the newest trailer; every one says where the chain goes on.
void CrossReferenceReader::keepTrailer(const PDFSmartPtr<PDFDictionary>& dictionary) {
    previous_ = integerIn(dictionary->getValueOf("/Prev")).value_or(0);
    isOdd_ = isOdd_ || (dictionary->getValueOf("/Prev") && (previous_ <= 0 || visited_.contains(previous_)));
    SourceState& source = document_.source;
    for (const auto& [name, value] : dictionary->entries()) {
        const bool leadsOn = name == "/Prev" || name == "/XRefStm";
        source.hasDoubtfulSections |= hidesLetters(name) || (leadsOn && !integerIn(value.get()));
    }
    if (source.trailer->size() == 0) {
        source.trailer = dictionary;
        dictionary->store("/Prev", nullptr);
    }
}

bool CrossReferenceReader::readStream(std::int64_t start, std::int64_t number) {
    const auto generation = readInteger(cursor_);
    if (!generation || readToken(cursor_) != "obj") {
        return false;
    }
    const auto object =
        readFileObject(cursor_, document_.owner, nullptr, &document_.source.hasDoubtfulSections);
    const PDFSmartPtr<PDFDictionary> dictionary(object.get());
    if (!dictionary || (dictionary->getValueOf("/Type") && !dictionary->isType(PDFName("/XRef")))) {
        return false;
    }
    const bool hasBody = readToken(cursor_) == "stream";
    document_.source.hasDoubtfulSections |= isReadOtherwise(*dictionary);
    std::vector<std::uint8_t> rows;
    if (hasBody) {
        if (!skipLineEnd(cursor_)) {
            return false;
        }
        const std::int64_t length =
            std::min(integerIn(dictionary->getParsedValueOf(document_.owner, "/Length")).value_or(0),
                     sourceLength_ - cursor_.position());
        std::vector<std::uint8_t> stored;
        for (std::int64_t i = 0; i < length; ++i) {
            stored.push_back(static_cast<std::uint8_t>(cursor_.get()));
        }
        // Else some read on, as far as a signature's hole.
        document_.source.hasDoubtfulSections |= readToken(cursor_) != "endstream";
        PDFFilter filters;
        filters.read(dictionary.get());
        UnpackingBudget& budget = document_.source.unpacking;
        const auto [outcome, work] =
            CountedDecoding(filters, stored, rows, std::min(budget.left(), maximumFilterOutput));
        budget.take(std::max(work, rows.size()));
        if (outcome != FILTER_SUCCESS) {
            return false;
        }
        document_.source.deletedObjects.push_back(
            {IndirectObj(static_cast<unsigned>(number), static_cast<unsigned>(*generation)),
             start + headerOffset_});
    }
    isOdd_ = isOdd_ || !hasBody || !dictionary->getValueOf("/Type");
    const bool complete = !hasBody || readRows(*dictionary, rows);
    dictionary->store("/Index", nullptr);
    keepTrailer(dictionary);
    return complete;
}

bool CrossReferenceReader::readRows(PDFDictionary& dictionary, const std::vector<std::uint8_t>& rows) {
    std::array<std::size_t, 3> widths{};
    const auto* const stated = objectAs<PDFObjectArray>(dictionary.getValueOf("/W"));
    if (stated && stated->elements.size() == widths.size()) {
        for (std::size_t i = 0; i < widths.size(); ++i) {
            const std::int64_t width = integerIn(stated->elements[i].get()).value_or(0);
            if (width < 0 || width > 8) {
                return false;
            }
            widths[i] = static_cast<std::size_t>(width);
        }
    }
    const std::size_t rowLength = widths[0] + widths[1] + widths[2];
    if (rowLength == 0) {
        return false;
    }
    document_.source.unpacking.take(rows.size() / rowLength * sizeof(XRefEntries::value_type));
    std::vector<std::int64_t> index;
    if (const auto* const array = objectAs<PDFObjectArray>(dictionary.getValueOf("/Index"))) {
        for (const auto& element : array->elements) {
            index.push_back(integerIn(element.get()).value_or(0));
        }
    }
    // Each reader makes other rows of anything else.
    const auto areCounts = [&dictionary](const char* key) {
        const auto* const array = objectAs<PDFObjectArray>(dictionary.getValueOf(key));
        return !dictionary.getValueOf(key) ||
               (array && std::ranges::all_of(array->elements, [](const auto& element) {
                    const std::int64_t count = integerIn(element.get()).value_or(-1);
                    return count >= 0 && std::in_range<std::int32_t>(count);
                }));
    };
    document_.source.hasDoubtfulSections |= !areCounts("/W") || !areCounts("/Index") || index.size() % 2 != 0;
    if (index.size() < 2) {
        index = {0, integerIn(dictionary.getValueOf("/Size")).value_or(0)};
    }
    std::size_t at = 0;
    const auto field = [&rows, &at](std::size_t width) {
        std::uint64_t value = 0;
        for (; width > 0; --width) {
            value = value << 8 | rows[at++];
        }
        // No offset or number reaches the largest value, so that it stands for all that are too large.
        return static_cast<std::int64_t>(
            std::min<std::uint64_t>(value, std::numeric_limits<std::int64_t>::max()));
    };
    for (std::size_t pair = 0; pair + 1 < index.size(); pair += 2) {
        addSubsection(nearby(index[pair]), index[pair + 1]);
        std::int64_t found = 0;
        for (std::int64_t i = 0; i < index[pair + 1] && rows.size() - at >= rowLength; ++i) {
            const std::int64_t kind = widths[0] == 0 ? std::int64_t(XRefEntry::AT_OFFSET) : field(widths[0]);
            const std::int64_t location = field(widths[1]);
            const std::int64_t last = field(widths[2]);
            const bool isInFile = kind == XRefEntry::AT_OFFSET && location > 0;
            isOdd_ |= kind == XRefEntry::AT_OFFSET && location == 0;
            const bool isInStream = kind == XRefEntry::IN_OBJECT_STREAM && location <= highestNumber;
            document_.source.hasDoubtfulSections |=
                !std::in_range<std::int32_t>(kind) || (kind == XRefEntry::IN_OBJECT_STREAM && !isInStream);
            addRow(nearby(index[pair]) + i, kind == XRefEntry::AT_OFFSET ? last : 0,
                   isInFile || isInStream ? static_cast<int>(kind) : XRefEntry::FREE, location, last);
            ++found;
        }
        isOdd_ |= found < index[pair + 1];
    }
    return true;
}

// Where a number comes twice in a section, some readers take the first row, others the last.
void CrossReferenceReader::addSubsection(std::int64_t first, std::int64_t count) {
    const std::int64_t end = first + nearby(count);
    const auto next = subsections_.upper_bound(first);  // by their ends
    document_.source.isAmbiguous |= next != subsections_.end() && next->second < end;
    if (first < end) {
        subsections_.emplace(end, first);
    }
}

// A kind below 0 only counts the number as used.
void CrossReferenceReader::addRow(std::int64_t number, std::int64_t generation, int kind,
                                  std::int64_t location, std::int64_t genOrIndex) {
    SourceState& source = document_.source;
    if (number < 0 || number > highestNumber) {
        source.hasDoubtfulSections |=
            kind > 0 && !std::in_range<std::int32_t>(number);  // for some it starts again
        return;
    }
    if (kind == XRefEntry::IN_OBJECT_STREAM) {
        source.packedRows.push_back({static_cast<unsigned>(number), static_cast<unsigned>(location),
                                     static_cast<unsigned>(genOrIndex)});
    }
    source.nextObjectNumber = std::max(source.nextObjectNumber, static_cast<unsigned>(number) + 1);
    if (kind < 0 || deleted_.contains(number)) {
        return;
    }
    XRefEntry entry;
    entry.isFreeInTable = isBesideTable_ && kind > 0 && std::ranges::binary_search(freed_, number);
    source.hasHiddenUpdate |= entry.isFreeInTable;
    entry.kind = static_cast<XRefEntry::Kind>(kind);
    entry.genOrIndex = static_cast<std::uint32_t>(genOrIndex);
    entry.location = location;
    if (kind == XRefEntry::AT_OFFSET) {  // at the end of the source there is no object either
        entry.location = std::min(location, sourceLength_ - headerOffset_) + headerOffset_;
        source.statedPositions.push_back(entry.location);
    }
    entry.isBesideTable = isBesideTable_;
    entry.section = section_;
    const std::int64_t place = entry.location;
    XRefEntries& entries = source.xrefEntries;
    const auto added = entries.try_emplace(
        next_, IndirectObj(static_cast<unsigned>(number), static_cast<unsigned>(generation)),
        std::move(entry));
    next_ = std::next(added);
    source.isAmbiguous |=
        isBesideTable_ && added->second.section == section_ && added->second.location != place;
    source.hasHiddenUpdate = source.hasHiddenUpdate || (added->second.isBesideTable && !isBesideTable_ &&
                                                        added->second.location != place);
    const auto isSameNumber = [&](auto other) { return other->first.number == added->first.number; };
    const auto other = next_ != entries.end() && isSameNumber(next_)                ? next_
                       : added != entries.begin() && isSameNumber(std::prev(added)) ? std::prev(added)
                                                                                    : entries.end();
    // The other one corrects this one, or has used its number again.
    const bool isNew = added->second.section == section_;
    if (other != entries.end() && (other->second.location == added->second.location ||
                                   (isNew && added->second.kind == XRefEntry::FREE))) {
        next_ = entries.erase(added);
    } else if (other != entries.end()) {
        source.hasTwoGenerations = true;
    }
}

}  // namespace PDF_Base
