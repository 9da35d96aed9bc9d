// Every place where a reader may find an object is looked at: those that any cross-reference section names,
// and those that somebody finds who reconstructs damaged references. Only one object may reach over the hole.

#include "pdfbase/signature/signatureHole.h"

#include <algorithm>
#include <istream>
#include <limits>
#include <string>
#include <vector>

#include "pdfbase/document/documentState.h"
#include "pdfbase/io/characterClass.h"
#include "pdfbase/io/objectParser.h"
#include "pdfbase/object/entries.h"
#include "platform/hexText.h"

namespace PDF_Base {

namespace {

struct Extent {
    std::int64_t start = 0;     // behind the keyword "obj"
    std::int64_t end = 0;       // of the object, or of the stream's content as it states its length
    std::int64_t lengthAt = 0;  // where that is stated, if in another object
    bool operator==(const Extent&) const = default;
    auto operator<=>(const Extent&) const = default;
};

struct FoundObjects {
    std::vector<std::int64_t> positions;  // of the first digits of "1 0 obj"
    // Behind the keyword, whatever stands before it: many readers take "1 +0 obj" and "1 0%\nobj", too.
    std::vector<std::int64_t> starts;
};

// Whether or not anything refers to them. False when the file cannot be read.
bool findObjects(std::istream& file, FoundObjects& found) {
    constexpr std::string_view keyword = "obj";
    constexpr std::size_t longestHead = 40;  // the numbers with the blanks between them
    std::string text;
    std::int64_t textStart = 0;
    const auto passBack = [&](std::size_t& at, auto&& isPart) {
        const std::size_t before = at;
        while (at > 0 && isPart(static_cast<unsigned char>(text[at - 1]))) {
            --at;
        }
        return at < before;
    };
    return readRange(file, 0, lengthOf(file), [&](std::string_view block) {
        const std::size_t kept = std::min(text.size(), longestHead);
        const std::size_t from = kept < keyword.size() ? 0 : kept - keyword.size() + 1;
        textStart += static_cast<std::int64_t>(text.size() - kept);
        text.erase(0, text.size() - kept);
        text += block;
        for (std::size_t at = text.find(keyword, from); at != std::string::npos;
             at = text.find(keyword, at + 1)) {
            if (at == 0 || text[at - 1] != 'd') {  // "endobj"
                found.starts.push_back(textStart + static_cast<std::int64_t>(at + keyword.size()));
            }
            std::size_t start = at;
            if (passBack(start, isWhite) && passBack(start, isDecimalDigit) && passBack(start, isWhite) &&
                passBack(start, isDecimalDigit)) {
                found.positions.push_back(textStart + static_cast<std::int64_t>(start));
            }
        }
        return true;
    });
}

}  // namespace

// Sorted.
struct ObjectExtents {
    std::vector<Extent> stated;           // objects that a cross-reference section leads to
    std::vector<Extent> others;           // that nothing leads to
    std::vector<std::int64_t> positions;  // of SourceState::statedPositions, and wherever "1 0 obj" stands
    bool isComplete = true;
};

namespace {

class ExtentReader {
public:
    ExtentReader(PDFDocument& document, std::istream& file)
        : document_(document), cursor_(file), budget_(4 * lengthOf(file) + 1'000'000) {}

    // Nothing where no object is.
    std::optional<Extent> read(std::int64_t position) {
        cursor_.seek(position);
        if (!readInteger(cursor_) || !readInteger(cursor_) || readToken(cursor_) != "obj") {
            return std::nullopt;
        }
        return readBehindKeyword(cursor_.position());
    }

    Extent readBehindKeyword(std::int64_t position) {
        cursor_.seek(position);
        Extent extent{position};
        // Two more bytes are white space for some readers, also beside "stream" and in names.
        for (skipSpace(cursor_); cursor_.peek() == 0x80 || cursor_.peek() == 0xFF; skipSpace(cursor_)) {
            cursor_.get();
        }
        const std::int64_t start = cursor_.position();
        if (readToken(cursor_) != "<<") {
            cursor_.seek(start);
            const auto object = readFileObject(cursor_, &document_);
            extent.end = cursor_.position();
            budget_ -= extent.end - position;
            return extent;
        }
        const auto [lengths, isOrderly] = passDictionary();
        extent.end = cursor_.position();
        budget_ -= extent.end - position;
        if (!isOrderly) {
            extent.end = std::numeric_limits<std::int64_t>::max();
        } else if (readToken(cursor_).find("stream") != std::string::npos) {
            skipRestOfLine();
            const std::int64_t content = cursor_.position();
            extent.lengthAt = lengths.size() == 1 ? lengths.front().statedAt : 0;
            extent.end = lengths.empty() ? endOfContent(content) : 0;
            for (const Length& length : lengths) {
                extent.end = std::max(extent.end, endOfContent(content + length.value));
            }
        }
        return extent;
    }

    // False when objects lie in each other so often that reading them all would take for ever.
    bool hasTime() const { return budget_ > 0; }

private:
    struct Length {
        std::int64_t value;
        std::int64_t statedAt;  // 0 in the dictionary itself
    };

    struct DictionaryText {
        std::vector<Length> lengths;
        bool isOrderly = true;
    };

    // Takes everything up to the end of the dictionary that has just begun, and gives whatever it calls a
    // length: when there are several, each reader has a choice of its own. It isn't orderly where readers
    // don't agree on more: they take "/Length +6 0 R" for a reference or not, and go on or not behind a ">>"
    // that comes instead of a value or in an array.
    DictionaryText passDictionary() {
        DictionaryText found;
        bool wantsValue = false;
        for (std::string open = "<"; !open.empty() && found.isOrderly;) {
            const std::string token = readToken(cursor_);
            if (token.empty()) {
                break;
            }
            const bool isKey = open.back() == '<' && !wantsValue && token.front() == '/';
            if (token == "<<" || token == "[") {
                open += token.front();
            } else if (token == "]") {
                if (open.back() == '[') {
                    open.pop_back();
                }
            } else if (token == ">>") {
                found.isOrderly = open.back() == '<' && !wantsValue;
                open.erase(open.rfind('<'));
            } else if (token == "(" || token == "<") {
                cursor_.seek(cursor_.position() - 1);
                const auto text = readFileObject(cursor_, &document_);
            } else if (isReadAs(token, "/Length")) {
                const auto object = readFileObject(cursor_, &document_);
                const std::int64_t behind = cursor_.position();
                const std::string next = readToken(cursor_);
                cursor_.seek(behind);
                const auto* const reference = objectAs<PDFIndirect>(object.get());
                const PDFNumeric* const number = numberIn(followed(object.get(), &document_));
                if (number && (next.starts_with('/') || next == ">>")) {
                    found.lengths.push_back(
                        {std::clamp<std::int64_t>(number->getInt(), 0, std::int64_t(1) << 48),
                         reference ? positionOf(reference->getReference()) : 0});
                } else {
                    found.isOrderly = false;
                }
                wantsValue = false;
                continue;
            }
            wantsValue = isKey;
        }
        return found;
    }

    // Where something stands behind "stream", many readers begin with the next line.
    void skipRestOfLine() {
        const std::int64_t start = cursor_.position();
        for (int c = cursor_.peek(); c != '\r' && c != '\n' && c != ByteCursor::atEnd; c = cursor_.peek()) {
            cursor_.get();
        }
        cursor_.skip('\r');
        cursor_.skip('\n');
        budget_ -= cursor_.position() - start;
    }

    // Where "endstream" doesn't follow, readers search for it, as far as that may be.
    std::int64_t endOfContent(std::int64_t stated) {
        cursor_.seek(stated);
        std::string token = readToken(cursor_);
        if (token == "endstream") {
            return stated;
        }
        while (!token.empty() && token != "endstream" && hasTime()) {
            const std::int64_t before = cursor_.position();
            token = readToken(cursor_);
            budget_ -= cursor_.position() - before;
        }
        return std::max(stated, cursor_.position());
    }

    std::int64_t positionOf(IndirectObj reference) const {
        const XRefEntries& entries = document_.getDocImpl()->source.xrefEntries;
        auto found = entries.find(reference);
        if (found != entries.end() && found->second.kind == XRefEntry::IN_OBJECT_STREAM) {
            found = entries.find(IndirectObj(static_cast<unsigned>(found->second.location), 0));
        }
        return found == entries.end() ? 0 : found->second.location;
    }

    PDFDocument& document_;
    ByteCursor cursor_;
    std::int64_t budget_;  // bytes
};

void sortOut(auto& values) {
    std::ranges::sort(values);
    values.erase(std::unique(values.begin(), values.end()), values.end());
}

ObjectExtents readExtents(PDFDocument& document, std::istream& file) {
    ObjectExtents extents;
    ExtentReader reader(document, file);
    extents.positions = document.getDocImpl()->source.statedPositions;
    sortOut(extents.positions);
    for (const std::int64_t position : extents.positions) {
        if (const auto extent = reader.hasTime() ? reader.read(position) : std::nullopt) {
            extents.stated.push_back(*extent);
        }
    }
    sortOut(extents.stated);
    FoundObjects found;
    const bool isRead = findObjects(file, found);
    for (const std::int64_t start : found.starts) {
        if (reader.hasTime() && !std::ranges::binary_search(extents.stated, start, {}, &Extent::start)) {
            extents.others.push_back(reader.readBehindKeyword(start));
        }
    }
    extents.isComplete = isRead && reader.hasTime() && !document.getDocImpl()->source.hasDoubtfulSections;
    extents.positions.insert(extents.positions.end(), found.positions.begin(), found.positions.end());
    sortOut(extents.positions);
    return extents;
}

// Some readers look for the cross references only at the very end of the file. Without them they search the
// file for objects, and find others than everybody else. A line end may still come, see coversWholeInput().
bool hasFindableReferences(std::istream& file, std::int64_t end) {
    constexpr std::int64_t farthest = 1024 - 2;
    std::string text;
    const std::int64_t start = std::max<std::int64_t>(0, end - farthest);
    return readRange(file, start, end - start,
                     [&](std::string_view bytes) {
                         text += bytes;
                         return true;
                     }) &&
           text.find("startxref") != std::string::npos;
}

}  // namespace

bool isReadAs(std::string name, std::string_view meant) {
    name.resize(std::min(name.find_first_of("\x80\xFF"), name.size()));
    std::ranges::replace(name, '#', '%');  // which cannot stand in a name
    return quillmark::withoutEscapes(name) == meant;
}

bool isReadAsContent(PDFDocument& document, const CheckedByteRange& range) {
    auto& known = document.getDocImpl()->source.extents;
    if (!known) {
        known = std::make_shared<const ObjectExtents>(readExtents(document, *document.getIstream()));
    }
    // A length that was written after the signature is that of a later content.
    const auto reachesHole = [&](const Extent& extent) {
        return extent.start <= range.length1 && extent.end > range.length1 && extent.lengthAt < range.end();
    };
    const auto own = std::ranges::find_if(known->stated, reachesHole);
    if (!known->isComplete || !hasFindableReferences(*document.getIstream(), range.end()) ||
        own == known->stated.end() || std::any_of(own + 1, known->stated.end(), reachesHole) ||
        std::ranges::any_of(known->others, reachesHole)) {
        return true;
    }
    const auto next = std::ranges::upper_bound(known->positions, own->start);
    return next != known->positions.end() && *next < range.offset2;
}

}  // namespace PDF_Base
