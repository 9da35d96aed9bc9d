// The last "startxref" names the newest section. A section is either a table with a trailer or a
// cross-reference stream. The trailer of a table may name an additional cross-reference stream. /Prev leads
// to the next older section.

#include "pdfbase/io/crossReferenceReader.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <limits>
#include <optional>
#include <string_view>
#include <utility>
#include <vector>

#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/codecs/filterEngine.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/io/objectParser.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/syntax/characterClass.h"

namespace PDF_Base {

namespace {

constexpr std::int64_t shortestSource = 300;

// Limits a number, so that the index of a row can be added without an overflow. Numbers far outside the valid
// range stay outside.
std::int64_t nearby(std::int64_t number) {
    constexpr std::int64_t farOutside = std::int64_t(1) << 48;
    return std::clamp(number, -farOutside, farOutside);
}

// The number behind the last "startxref" in this part of the source; 0 when no usable number follows. No
// value means that the keyword isn't there. A keyword at the very start of the part doesn't count, because it
// may be the end of a longer word: the next part, which goes a little further than this start, has it whole.
std::optional<std::int64_t> lastStart(ByteCursor& cursor, std::int64_t from, std::int64_t to) {
    constexpr std::string_view keyword = "startxref";
    constexpr std::size_t farthestNumber = 256;  // counted from the end of the keyword
    std::string text;
    cursor.seek(from);
    const auto wanted = static_cast<std::size_t>(to - from) + farthestNumber;
    while (text.size() < wanted && cursor.peek() != ByteCursor::atEnd) {
        text += static_cast<char>(cursor.get());
    }
    const auto isRegularAt = [&text](std::size_t at) {
        return at < text.size() && isRegular(static_cast<unsigned char>(text[at]));
    };
    for (std::size_t at = text.rfind(keyword); at != std::string::npos && at > 0;
         at = text.rfind(keyword, at - 1)) {
        const std::size_t end = at + keyword.size();
        if (isRegularAt(at - 1) || isRegularAt(end)) {
            continue;
        }
        ByteCursor behind(std::string_view(text).substr(end, farthestNumber));
        const std::int64_t start = readInteger(behind).value_or(0);
        return start > 10 ? start : 0;
    }
    return std::nullopt;
}

}  // namespace

CrossReferenceReader::CrossReferenceReader(ByteCursor& cursor, PDFDocImpl& document,
                                           std::int64_t headerOffset, std::int64_t sourceLength)
    : cursor_(cursor),
      document_(document),
      headerOffset_(headerOffset),
      sourceLength_(sourceLength),
      reading_(sourceLength),
      next_(document.source.xrefEntries.end()) {}

int CrossReferenceReader::findStart() {
    if (sourceLength_ < shortestSource) {
        return LOAD_SOURCE_FAILED;
    }
    // Most files have "startxref" in their last bytes. Other files are searched backwards, piece by piece.
    // Only the last one counts, even when its number is useless: an earlier one leads to an older document
    // than the one that viewers show.
    std::int64_t to = sourceLength_;
    std::int64_t from = sourceLength_ - shortestSource;
    std::optional<std::int64_t> start;
    while (!start && to > 0) {
        start = lastStart(cursor_, from, to);
        to = from;
        from = std::max<std::int64_t>(0, from - 64 * 1024);
    }
    if (cursor_.failed()) {
        return LOAD_SOURCE_FAILED;
    }
    previous_ = start.value_or(0);
    document_.source.startXref = previous_;
    return previous_ != 0 ? LOAD_DONE : LOAD_NO_PDF;
}

int CrossReferenceReader::read() {
    int result = findStart();
    while (result == LOAD_DONE && previous_ > 0 && visited_.insert(previous_).second) {
        if (previous_ >= sourceLength_ - headerOffset_) {
            return LOAD_NO_PDF;
        }
        goToSection(previous_);
        result = readSection() ? LOAD_DONE : LOAD_NO_PDF;
    }
    return result;
}

// Moves the cursor to the section at `position`, which counts from the header. First, the number of bytes
// that were read for the previous section is subtracted from the limit for reading.
void CrossReferenceReader::goToSection(std::int64_t position) {
    std::vector<std::int64_t>& sections = document_.source.sectionPositions;
    reading_.take(sections.empty() ? 0 : cursor_.position() - sections.back());
    sections.push_back(position + headerOffset_);
    cursor_.seek(sections.back());
}

bool CrossReferenceReader::readSection() {
    const std::int64_t start = cursor_.position();
    if (readToken(cursor_) == "xref") {
        return readTable() && readTrailer();
    }
    cursor_.seek(start);
    const auto number = readInteger(cursor_);
    return number && readStream(previous_, *number);
}

bool CrossReferenceReader::readTable() {
    for (;;) {
        skipSpace(cursor_);
        if (!isDecimalDigit(cursor_.peek()) && cursor_.peek() != '-') {
            return true;
        }
        const auto first = readInteger(cursor_);
        const auto count = readInteger(cursor_);
        if (!first || !count) {
            return false;
        }
        for (std::int64_t i = 0; i < *count; ++i) {
            const std::int64_t number = nearby(*first) + i;
            const auto offset = readInteger(cursor_);
            const auto generation = readInteger(cursor_);
            skipSpace(cursor_);
            const int type = cursor_.get();
            if (!offset || !generation || type == ByteCursor::atEnd) {
                return false;
            }
            const bool isUsed = type != 'f' && *offset > 0;
            if (type == 'f') {
                freed_.push_back(number);
            } else if (isUsed && number == 2 && !freed_.empty() && freed_.back() == 1 &&
                       !deleted_.contains(1)) {
                document_.source.possibleFirst = positionOf(*offset);
            }
            addRow(number, *generation, isUsed ? XRefEntry::AT_OFFSET : -1, *offset, 0);
        }
    }
}

bool CrossReferenceReader::readTrailer() {
    if (readToken(cursor_) != "trailer") {
        return false;
    }
    const auto object = readFileObject(cursor_, document_.owner);
    PDFSmartPtr<PDFDictionary> trailer(object.get());
    if (!trailer) {
        trailer = makeObject<PDFDictionary>();
    }
    keepTrailer(trailer);
    document_.source.hasClassicTrailer = true;
    // /XRefStm names a cross-reference stream with objects that old programs shall not see. When the table
    // and this stream both have a row for an object, the row of the table counts, unless it says that the
    // object is free.
    const std::int64_t beside = integerIn(trailer->getValueOf("/XRefStm")).value_or(0);
    if (beside > 0 && beside < sourceLength_ - headerOffset_ && visited_.insert(beside).second) {
        const std::int64_t older = previous_;
        goToSection(beside);
        if (const auto number = readInteger(cursor_)) {
            readStream(beside, *number);
        }
        previous_ = older;
    }
    deleted_.insert(freed_.begin(), freed_.end());
    freed_.clear();
    return true;
}

// The document keeps only the newest trailer, but every trailer tells where the next older section is.
void CrossReferenceReader::keepTrailer(const PDFSmartPtr<PDFDictionary>& dictionary) {
    previous_ = integerIn(dictionary->getValueOf("/Prev")).value_or(0);
    SourceState& source = document_.source;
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
    const auto object = readFileObject(cursor_, document_.owner);
    const PDFSmartPtr<PDFDictionary> dictionary(object.get());
    if (!dictionary || (dictionary->getValueOf("/Type") && !dictionary->isType(PDFName("/XRef")))) {
        return false;
    }
    // The stream may have no row for itself. Its number stays its own: when a new object gets it, other
    // programs say that the update has replaced an object which an earlier signature covers.
    addRow(number, 0, -1, 0, 0);
    const bool hasBody = readToken(cursor_) == "stream";
    std::vector<std::uint8_t> rows;
    if (hasBody) {
        if (!skipLineEnd(cursor_)) {
            return false;
        }
        const std::int64_t length =
            std::min(integerIn(entry(dictionary.get(), "/Length", document_.owner)).value_or(0),
                     sourceLength_ - cursor_.position());
        std::vector<std::uint8_t> stored;
        for (std::int64_t i = 0; i < length; ++i) {
            stored.push_back(static_cast<std::uint8_t>(cursor_.get()));
        }
        PDFFilter filters;
        filters.read(dictionary.get());
        UnpackingBudget& budget = document_.source.unpacking;
        const auto [outcome, work] =
            CountedDecoding(filters, stored, rows, std::min(budget.left(), maximumFilterOutput));
        budget.take(std::max(work, rows.size()));
        if (outcome != FILTER_SUCCESS) {
            return false;
        }
        document_.source.crossReferenceStreams.push_back(
            {IndirectObj(static_cast<unsigned>(number), static_cast<unsigned>(*generation)),
             start + headerOffset_});
    }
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
    if (index.size() < 2) {
        index = {0, integerIn(dictionary.getValueOf("/Size")).value_or(0)};
    }
    std::size_t at = 0;
    const auto field = [&rows, &at](std::size_t width) {
        std::uint64_t value = 0;
        for (; width > 0; --width) {
            value = value << 8 | rows[at++];
        }
        // Values that are too large become the largest possible value, which is never a valid offset or
        // number.
        return static_cast<std::int64_t>(
            std::min<std::uint64_t>(value, std::numeric_limits<std::int64_t>::max()));
    };
    for (std::size_t pair = 0; pair + 1 < index.size(); pair += 2) {
        for (std::int64_t i = 0; i < index[pair + 1] && rows.size() - at >= rowLength; ++i) {
            const std::int64_t kind = widths[0] == 0 ? std::int64_t(XRefEntry::AT_OFFSET) : field(widths[0]);
            const std::int64_t location = field(widths[1]);
            const std::int64_t last = field(widths[2]);
            const bool isInFile = kind == XRefEntry::AT_OFFSET && location > 0;
            const bool isInStream = kind == XRefEntry::IN_OBJECT_STREAM && location <= highestObjectNumber;
            addRow(nearby(index[pair]) + i, kind == XRefEntry::AT_OFFSET ? last : 0,
                   isInFile || isInStream ? static_cast<int>(kind) : XRefEntry::FREE, location, last);
        }
    }
    return true;
}

// Offsets beyond the end become the end, where no object begins.
std::int64_t CrossReferenceReader::positionOf(std::int64_t offset) const {
    return std::min(offset, sourceLength_ - headerOffset_) + headerOffset_;
}

// Adds an entry to the document, unless a newer section has defined or freed the object. A kind below 0 adds
// no entry, but new objects will get higher numbers than `number`.
void CrossReferenceReader::addRow(std::int64_t number, std::int64_t generation, int kind,
                                  std::int64_t location, std::int64_t genOrIndex) {
    if (number < 0 || number > highestObjectNumber) {
        return;
    }
    SourceState& source = document_.source;
    source.nextObjectNumber = std::max(source.nextObjectNumber, static_cast<unsigned>(number) + 1);
    if (kind < 0 || deleted_.contains(number)) {
        return;
    }
    XRefEntry entry;
    entry.kind = static_cast<XRefEntry::Kind>(kind);
    entry.genOrIndex = static_cast<std::uint32_t>(genOrIndex);
    entry.location = location;
    if (kind == XRefEntry::AT_OFFSET) {
        entry.location = positionOf(location);
    }
    XRefEntries& entries = source.xrefEntries;
    const std::size_t known = entries.size();
    const auto added = entries.try_emplace(
        next_, IndirectObj(static_cast<unsigned>(number), static_cast<unsigned>(generation)),
        std::move(entry));
    next_ = std::next(added);
    const auto isSameNumber = [&](auto other) { return other->first.number == added->first.number; };
    const auto other = next_ != entries.end() && isSameNumber(next_)                ? next_
                       : added != entries.begin() && isSameNumber(std::prev(added)) ? std::prev(added)
                                                                                    : entries.end();
    // `other` has the same number as `added`, but another generation. `added` is dropped when both have the
    // same place, or when it is new and only says that the number is free.
    const bool isNew = entries.size() > known;
    if (other != entries.end() && (other->second.location == added->second.location ||
                                   (isNew && added->second.kind == XRefEntry::FREE))) {
        next_ = entries.erase(added);
    }
}

}  // namespace PDF_Base
