// Every place where a reader may find an object is looked at: those that any cross-reference section names,
// and those that somebody finds who reconstructs damaged references. Only one object may reach over the hole.
//
// Readers differ. Each row is a rule of this file or its neighbours; verdictsTest.cpp has a forgery of that
// name, and an honest file beside it. Whoever changes a rule changes all three.
//
//   rule              some readers                             so here
//   length too long   believe /Length, whatever follows        contents reach that far
//   two lengths       take the first, others the last          each counts
//   escaped name      take /L#65ngth for /Length               isReadAs()
//   odd blank         end names at the bytes 80 and FF         isReadAs(), readBehindKeyword()
//   odd number        take 20.0 or +20, or keep 32 bits        numberIn(), mayFollowNumber(), lengthIn()
//   early end         go on behind ">>" in place of a value    the end is unknown: isOrderly
//   unseen text       see none that belongs to no key          passEntries(): hasStray
//   next entries      go on behind "endobj" in a dictionary    passEntries(): isBrokenOff
//   second value      take the last one in an object           hasNextContent()
//   inner content     find streams and pictures in objects     passEntries(): isOrderly
//   escaped word      take str#65am for "stream"               mayBeginContent()
//   lost end          search for "endstream", not in texts     endOfContent()
//   end in a line     search, and want it at a line's start    searchedBefore()
//   next line         begin behind the line of "stream"        skipRestOfLine()
//   other object      ignore generations, take the last one    StatedLengths: all of that number
//   packed twice      take the first in an object stream       StatedLengths: both count
//   unknown length    read an object that we don't             StatedLengths: it may be any
//   lost object       find what nothing refers to              partsOf()
//   led inside        begin in a text, led by the references   nothing begins in front of the hole
//   rows by twenties  skip 20 bytes a row, and read on there   readTable()
//   compressed        (all see where such data end)            endOfCompressed()
//   short picture     take what it lacks from the next bytes   addContent()
//   other sections    take /Pr#65v, or /XRefStm 9.0            hasDoubtfulSections
//   other filter      know short names, undo escapes           isReadOtherwise()
//   moved hole        (all: what is signed doesn't tell it)    isElsewhere()
//   joined bytes      (all: they were signed without a hole)   isOtherWithoutHole()
//   out of sight      look only near the end for references    startOfReferences()
//   front section     begin with the references in front       beginsInFront()
//   odd references    search for objects, take the last ones   readingOfReferences()
//   line end          search or not, by the file's length      hasPlainReferences()
//
// To ask instead whether everything in front of the hole is one sound object after the other was tried, too:
// it refuses 65 of 2,265 honest files that these rules accept.

#include "pdfbase/signature/signatureHole.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <istream>
#include <limits>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/codecs/filterEngine.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/io/objectParser.h"
#include "pdfbase/io/reader.h"
#include "pdfbase/io/unpackingBudget.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/signature/foundParts.h"
#include "pdfbase/signature/pictureData.h"
#include "pdfbase/signature/rebuiltReferences.h"
#include "pdfbase/signature/statedLengths.h"
#include "pdfbase/syntax/characterClass.h"
#include "platform/hexText.h"
#include "platform/inflater.h"

namespace PDF_Base {

namespace {

struct Extent {
    std::int64_t start = 0;     // behind the keyword "obj"
    std::int64_t end = 0;       // of the object, or of the stream's content as it states its length
    std::int64_t lengthAt = 0;  // where that is stated, if in another object
    bool endsInLine = false;    // the content, with "endstream" behind it
    bool operator==(const Extent&) const = default;
    auto operator<=>(const Extent&) const = default;
};

// Some find the keyword in others, or undo its escapes.
bool mayBeginContent(std::string_view word) {
    return word.find("stream") != std::string_view::npos || word.find('#') != std::string_view::npos;
}

// What a signature says of its hole.
struct StatedHole {
    std::int64_t statedAt, start, end;
    std::int64_t rest;  // of the file
};

}  // namespace

// Sorted.
struct ObjectExtents {
    std::vector<Extent> stated;           // objects that a cross-reference section leads to
    std::vector<Extent> others;           // that nothing leads to
    std::vector<std::int64_t> positions;  // SourceState::statedPositions
    std::vector<std::int64_t> heads;      // wherever "1 0 obj" stands
    std::vector<StatedHole> holes;        // of all signatures that ever were
    ReferenceReading references = ReferenceReading::PLAIN;
    FirstObject first;
    bool hasShortNames = false;
    bool isComplete = true;
    mutable std::optional<std::vector<Extent>> searched;  // see readSearched(); once somebody asks
};

namespace {

class ExtentReader {
public:
    ExtentReader(PDFDocument& document, std::istream& file, const std::vector<FoundObject>& objects,
                 bool isSearched = false)
        : document_(document),
          isSearched_(isSearched),
          cursor_(file),
          fileEnd_(lengthOf(file)),
          budget_(4 * fileEnd_ + 1'000'000),
          unpacking_(quickness * budget_),
          lengths_(document, objects, cursor_, budget_) {}

    // Adds nothing where no object is.
    void read(std::int64_t position, std::vector<Extent>& extents) {
        if (enterObject(cursor_, position)) {
            readBehindKeyword(cursor_.position(), extents);
        }
    }

    // Adds one for each length that readers may know.
    void readBehindKeyword(std::int64_t position, std::vector<Extent>& extents) {
        cursor_.seek(position);
        Extent extent{position};
        // Two more bytes are white space for some readers, also beside "stream" and in names.
        for (skipSpace(cursor_); cursor_.peek() == 0x80 || cursor_.peek() == 0xFF; skipSpace(cursor_)) {
            cursor_.get();
        }
        const std::int64_t start = cursor_.position();
        const std::string first = readToken(cursor_);
        if (first != "<<" && first != "[") {
            cursor_.seek(start);
            const auto object = readFileObject(cursor_, &document_);
            extent.end = cursor_.position();
            extent.end = first == "BI" || hasNextContent(false) ? farthest : extent.end;
            budget_ -= cursor_.position() - position;
            extents.push_back(extent);
            return;
        }
        const auto [lengths, isOrderly, filters, isPacked, hasShortNames] = passEntries(first.front());
        extent.end = cursor_.position();
        budget_ -= extent.end - position;
        if (!isOrderly) {
            extent.end = farthest;
        } else if (first == "<<" && mayBeginContent(readToken(cursor_))) {
            hasShortNames_ |= hasShortNames;
            skipRestOfLine();
            const std::int64_t content = cursor_.position();
            const bool isCompressed = filters == 1 && isPacked;
            std::optional<std::int64_t> compressedEnd;
            for (const StatedLength& length : lengths) {
                std::int64_t end = content + length.value;
                if (!isEndOfContent(end)) {
                    if (!compressedEnd) {
                        compressedEnd = filters == 1 ? endOfCompressed(start, content) : 0;
                    }
                    end = *compressedEnd > 0 ? *compressedEnd : endOfContent(end);
                }
                addContent({position, end, length.statedAt, endsInLine_}, content, isCompressed, extents);
            }
            if (lengths.empty()) {
                addContent({position, endOfContent(content)}, content, isCompressed, extents);
            }
            return;
        } else {
            cursor_.seek(extent.end);
            extent.end = hasNextContent(first == "<<") ? farthest : extent.end;
        }
        extents.push_back(extent);
    }

    // A table of cross references for those who count the bytes of its rows, whatever they are.
    std::optional<Extent> readTable(std::int64_t position) {
        constexpr std::int64_t mostRows = std::int64_t(1) << 40;
        Extent extent{position};
        cursor_.seek(std::max<std::int64_t>(position - 5, 0));
        const bool isStart = cursor_.peek() == 't';  // "startxref": one number, then a comment
        cursor_.seek(position);
        while (readInteger(cursor_) && hasTime()) {
            cursor_.skipWhite();
            if (isStart && cursor_.peek() == '%') {
                break;
            }
            const std::int64_t rows = std::clamp<std::int64_t>(readInteger(cursor_).value_or(0), 0, mostRows);
            skipSpace(cursor_);
            extent.end = cursor_.position() + rowLength(rows) * rows;
            cursor_.seek(extent.end);
            --budget_;
        }
        return extent.end > 0 ? std::optional(extent) : std::nullopt;
    }

    // The value of a /ByteRange.
    std::optional<StatedHole> readHole(std::int64_t position) {
        cursor_.seek(position);
        skipSpace(cursor_);
        if (!cursor_.skip('[') || !readInteger(cursor_)) {
            return std::nullopt;
        }
        const auto start = readInteger(cursor_), end = readInteger(cursor_), rest = readInteger(cursor_);
        return rest ? std::optional(StatedHole{position, start.value_or(-1), end.value_or(-1), *rest})
                    : std::nullopt;
    }

    // Where those find the end of a content who search for it. Each wants it otherwise: in no text or
    // comment, as a whole word, or at the start of a line.
    std::int64_t endOfContent(std::int64_t stated) {
        constexpr std::string_view word = "endstream";
        cursor_.seek(stated);
        bool isSure = false;
        while (!isSure && cursor_.skipBehind(word)) {
            const std::int64_t end = cursor_.position();
            cursor_.seek(end - std::ssize(word) - 1);
            const bool isLine = isLineEnd(cursor_.get());
            cursor_.seek(end);
            isSure = isLine && isWhite(cursor_.peek());
        }
        budget_ -= cursor_.position() - stated;
        return std::max(stated, cursor_.position());
    }

    // Where cross references lead to the object that is read next; -1 where none do.
    void setStatedPosition(std::int64_t position) { stated_ = position; }

    // False when objects lie in each other so often that reading them all would take for ever.
    bool hasTime() const { return budget_ > 0; }

    // Whether a stream had the entries of pictures inside contents. Some readers undo filters by these, too,
    // others take the first for the name of a file that holds the content.
    bool hasShortNames() const { return hasShortNames_; }

private:
    // 20 by the standard. Where every row ends after 19, nobody can read them by twenties.
    std::int64_t rowLength(std::int64_t rows) {
        constexpr std::int64_t shorter = 19;
        const PositionGuard guard(cursor_);
        const std::int64_t start = cursor_.position();
        for (std::int64_t row = 0; row < rows; ++row) {
            cursor_.seek(start + row * shorter + shorter - 1);
            if (!cursor_.skip('\n') || isWhite(static_cast<unsigned char>(cursor_.peek()))) {
                return shorter + 1;
            }
            budget_ -= shorter;
        }
        return shorter;
    }

    // Behind the first value of an object.
    bool hasNextContent(bool isBehindDictionary) {
        const std::int64_t start = cursor_.position();
        bool isFound = false;
        int numbers = 0;
        const auto isEnd = [&numbers](std::string_view token) {
            return token.empty() || token.starts_with("endobj") || (token == "obj" && numbers >= 2) ||
                   token == "xref" || token == "trailer" || token == "startxref";
        };
        for (std::string token = readToken(cursor_); !isFound && !isEnd(token); token = readToken(cursor_)) {
            numbers = isDecimalDigit(token.front()) ? numbers + 1 : 0;
            isFound = isBehindDictionary && token.starts_with("stream");
            isBehindDictionary = isBehindDictionary && (token == ")" || token == "}");
            if (token == "(") {
                skipText(cursor_);
            } else if (token == "<") {
                cursor_.skipUntil([](char c) { return c == '>'; });
            } else if (token == "<<") {
                isFound = isContentNext();
                break;
            }
        }
        budget_ -= cursor_.position() - start;
        return isFound;
    }

    // In a dictionary: whether one begins behind it. Compressed data may look like a dictionary by chance.
    bool isContentNext() {
        constexpr std::string_view word = "stream";
        const std::int64_t start = cursor_.position();
        if (!cursor_.skipBehind(word)) {
            return false;
        }
        std::int64_t before = cursor_.position() - std::ssize(word) - 1;
        const auto byteBefore = [&] {
            cursor_.seek(before--);
            return cursor_.peek();
        };
        int c = byteBefore();
        while (before > start && (isWhite(c) || c == ')' || c == '}')) {
            c = byteBefore();
        }
        return c == '>' && byteBefore() == '>';
    }

    // Whether somebody goes on behind compressed contents. Honest files may unpack to more than there is time
    // for: the rest of them isn't looked at.
    bool isOpen(std::int64_t dictionaryStart, std::int64_t start, std::int64_t end) {
        if ((cursor_.peek() & 0x8F) != 8) {
            return isOpenText(dictionaryStart, start, end);
        }
        const std::int64_t own = endOfFlate(start, unpacking_);
        return !(own > 0 && own <= end) && unpacking_ > 0 && hasOpenPicture(bytesBetween(start, end));
    }

    // The same for other filters than Flate, if they are those of texts.
    bool isOpenText(std::int64_t dictionaryStart, std::int64_t start, std::int64_t end) {
        cursor_.seek(dictionaryStart);
        const auto object = readFileObject(cursor_, &document_);
        auto* const dictionary = objectAs<PDFDictionary>(object.get());
        const std::string filter = dictionary ? firstNameIn(dictionary->getValueOf("/Filter")) : "";
        constexpr std::string_view ofTexts = " /ASCII85Decode /ASCIIHexDecode /LZWDecode /RunLengthDecode ";
        if (filter.empty() || ofTexts.find(" " + filter + " ") == std::string_view::npos ||
            document_.getDocImpl()->source.encrypted || end - start > unpacking_) {
            return false;
        }
        PDFFilter filters;
        filters.read(dictionary);
        const std::vector<std::uint8_t> bytes = bytesBetween(start, end);
        std::vector<std::uint8_t> text;
        const CountedDecoding decoding(filters, bytes, text, mostContents(bytes.size()));
        unpacking_ -= static_cast<std::int64_t>(bytes.size() + decoding.work);
        return lacksPictureData({reinterpret_cast<const char*>(text.data()), text.size()});
    }

    std::vector<std::uint8_t> bytesBetween(std::int64_t start, std::int64_t end) {
        std::vector<std::uint8_t> bytes;
        const bool isRead =
            readRange(*document_.getIstream(), start, end - start, [&bytes](std::string_view block) {
                bytes.insert(bytes.end(), block.begin(), block.end());
                return true;
            });
        return isRead ? bytes : std::vector<std::uint8_t>();
    }

    // And again for those who go on behind it.
    void addContent(Extent extent, std::int64_t start, bool isCompressed, std::vector<Extent>& extents) {
        extents.push_back(extent);
        if (extent.end < fileEnd_) {
            cursor_.seek(start);
            const auto& pictures = partsOf(document_, *document_.getIstream()).pictures;
            const auto picture = std::ranges::lower_bound(pictures, start);
            const bool hasPicture = picture != pictures.end() && *picture <= extent.end;
            const std::int64_t end = !isCompressed
                                         ? hasPicture ? endOfPictures(cursor_, extent.end, unpacking_) : 0
                                     : isOpen(extent.start, start, extent.end) ? farthest
                                                                               : 0;
            if (end > extent.end) {
                extent.end = end;
                extents.push_back(extent);
            }
        }
    }

    struct DictionaryText {
        std::vector<StatedLength> lengths;
        bool isOrderly = true;
        int filters = 0;        // entries that some reader takes for /Filter
        bool isPacked = false;  // the last of them names one
        bool hasShortNames = false;
    };

    // Takes everything up to the end of the dictionary or array that has just begun, and gives whatever it
    // calls a length: when there are several, each reader has a choice of its own. It isn't orderly where
    // readers don't agree on more: they take "/Length +6 0 R" for a reference or not, and go on or not behind
    // a ">>" that comes instead of a value or in an array. Nor is it where some don't see a text, because it
    // belongs to no key, or because an array ends for them at a word that they don't know: then its letters
    // are entries, and may begin a stream.
    DictionaryText passEntries(char opening) {
        DictionaryText found;
        bool wantsValue = false, hasStray = false, isBrokenOff = false;
        int numbers = 0;  // that a reference may begin with
        for (std::string open(1, opening); !open.empty() && found.isOrderly;) {
            const bool isInArray = open.back() == '[', isPlaceOfKey = !isInArray && !wantsValue;
            hasStray = hasStray && isInArray;
            if (const char passed =
                    skipWord(cursor_, "LFD#")) {  // what may become one of the names below stays
                wantsValue = isPlaceOfKey && passed == '/';
                hasStray |= isInArray && passed == 'R' && numbers < 2;
                numbers = passed == 'R' || passed == '/' ? 0 : numbers + 1;
                continue;
            }
            numbers = 0;
            const std::string token = readToken(cursor_);
            if (token.empty()) {
                break;
            }
            const char first = token.front();
            const bool isKey = isPlaceOfKey && first == '/';
            if (open == "<" && (token == "endstream" || token == "endobj")) {
                isBrokenOff = true;
            } else if (isBrokenOff && isPlaceOfKey && token == "<<") {
                continue;  // as any word there
            } else if (first == '[' || token == "<<") {
                open += first;
                hasStray |= first == '[' && isPlaceOfKey;
            } else if (first == ']') {
                if (isInArray) {
                    open.pop_back();
                }
            } else if (token == ">>") {
                found.isOrderly = !isInArray && !wantsValue;
                open.erase(std::min(open.rfind('<'), open.size() - 1));
            } else if (first == '(') {
                found.isOrderly = passText() && !isPlaceOfKey && !hasStray;
            } else if (first == '<') {
                found.isOrderly = !isPlaceOfKey && !hasStray;
                cursor_.skipUntil([](char c) { return c == '>'; });
                cursor_.get();
            } else if (isReadAs(token, "/Length")) {
                found.isOrderly = addLength(found.lengths);
                wantsValue = false;
                continue;
            } else if (first != '/') {  // some know streams and pictures without a number of their own
                found.isOrderly = !mayBeginContent(token) && token != "BI";
                hasStray |= isInArray && token != "true" && token != "false" && token != "null";
            }
            if (isReadAs(token, "/Filter")) {
                ++found.filters;
                found.isPacked = isKey && open.size() == 1 && isNameNext();
            }
            found.hasShortNames |=
                isKey && open.size() == 1 && (isReadAs(token, "/F") || isReadAs(token, "/DP"));
            wantsValue = isKey;
        }
        return found;
    }

    bool isNameNext() {
        const PositionGuard guard(cursor_);
        skipSpace(cursor_);
        cursor_.skip('[');
        skipSpace(cursor_);
        return cursor_.peek() == '/';
    }

    // The text that has just begun. Some find an earlier end, as in scripts. False when what follows there
    // may be a length or a content.
    bool passText() {
        const std::int64_t start = cursor_.position();
        if (skipText(cursor_)) {
            return true;
        }
        const PositionGuard guard(cursor_);
        const std::int64_t end = cursor_.position();
        return std::ranges::none_of(std::array{"stream", "Length", "#"}, [&](const char* word) {
            cursor_.seek(start);
            return cursor_.skipBehind(word, end);
        });
    }

    // The value at the cursor. False where readers may take another one.
    bool addLength(std::vector<StatedLength>& lengths) {
        const auto object = readFileObject(cursor_, &document_);
        const std::int64_t behind = cursor_.position();
        const std::string next = readToken(cursor_);
        cursor_.seek(behind);
        const auto* const reference = objectAs<PDFIndirect>(object.get());
        if ((!reference && !numberIn(object.get())) || (!next.starts_with('/') && next != ">>")) {
            return false;
        }
        if (reference) {
            lengths_.add(reference->getNumber(), stated_, lengths);
        } else {
            lengths.push_back({lengthIn(object.get()), 0});
        }
        return true;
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

    static bool isLineEnd(int c) { return c == '\n' || c == '\r'; }

    bool isEndOfContent(std::int64_t position) {
        cursor_.seek(position - 1);
        const bool isStart = isLineEnd(cursor_.get()) || isLineEnd(cursor_.peek());
        const bool isEnd = readToken(cursor_) == "endstream";
        const bool isLine = isStart && isWhite(cursor_.peek());
        endsInLine_ = isEnd && !isLine;
        return isEnd && (isLine || !isSearched_);
    }

    // Compressed data say themselves where they end, and what follows them changes nothing, whatever length
    // is stated. 0 where a reader may see something else in them.
    std::int64_t endOfCompressed(std::int64_t dictionaryStart, std::int64_t content) {
        cursor_.seek(dictionaryStart);
        const auto object = readFileObject(cursor_, &document_);
        auto* const dictionary = objectAs<PDFDictionary>(object.get());
        const std::string filter = dictionary ? firstNameIn(dictionary->getValueOf("/Filter")) : "";
        skipSpace(cursor_);
        const bool isPlain = readToken(cursor_) == "stream" && (cursor_.skip('\r'), cursor_.skip('\n')) &&
                             cursor_.position() == content;
        if (filter != "/FlateDecode" || !isPlain || isReadOtherwise(*dictionary) ||
            document_.getDocImpl()->source.encrypted) {
            return 0;
        }
        std::int64_t left = std::max<std::int64_t>(budget_, 0) * quickness;
        const std::int64_t end = endOfFlate(content, left);
        budget_ = left / quickness;
        return end;
    }

    // 0 where such data are damaged, or have no end before those of the file. `left` is what they may cost.
    std::int64_t endOfFlate(std::int64_t content, std::int64_t& left) {
        quillmark::Inflater inflater(quillmark::Inflater::Format::ZLIB,
                                     static_cast<std::uint64_t>(std::max<std::int64_t>(left, 0)));
        constexpr std::int64_t pieceSize = 16 * 1024;
        std::int64_t end = content;
        bool isRead = true;
        while (isRead && end < fileEnd_ && inflater.state() == quillmark::Inflater::State::HUNGRY) {
            left -= pieceSize;
            isRead = readRange(
                *document_.getIstream(), end, std::min(pieceSize, fileEnd_ - end),
                [&](std::string_view block) {
                    inflater.give({reinterpret_cast<const std::uint8_t*>(block.data()), block.size()});
                    for (auto piece = inflater.next(); !piece.empty(); piece = inflater.next()) {
                        left -= static_cast<std::int64_t>(piece.size());
                    }
                    end += static_cast<std::int64_t>(block.size() - inflater.rest().size());
                    return true;
                });
        }
        return isRead && inflater.state() == quillmark::Inflater::State::END ? end : 0;
    }

    static constexpr std::int64_t farthest = std::numeric_limits<std::int64_t>::max();
    static constexpr std::int64_t quickness = 12;  // of unpacking, beside reading tokens

    PDFDocument& document_;
    const bool isSearched_;
    bool endsInLine_ = false;  // the last content
    bool hasShortNames_ = false;
    ByteCursor cursor_;
    const std::int64_t fileEnd_;
    std::int64_t budget_;     // bytes
    std::int64_t unpacking_;  // likewise: see isOpen()
    StatedLengths lengths_;
    std::int64_t stated_ = -1;
};

void sortOut(auto& values) {
    sortPlaces(values);
    values.erase(std::unique(values.begin(), values.end()), values.end());
}

ObjectExtents readExtents(PDFDocument& document, std::istream& file) {
    ObjectExtents extents;
    const FoundParts& found = partsOf(document, file);
    extents.references = haveDoubtfulParts(document, file)
                             ? ReferenceReading::DIFFERENT
                             : readingOfReferences(document, file, found.objects);
    extents.first = readFirstObject(file, document.getDocImpl()->source.reader->headerOffset());
    ExtentReader reader(document, file, found.objects);
    extents.positions = document.getDocImpl()->source.statedPositions;
    sortOut(extents.positions);
    auto next = found.objects.begin();
    for (const std::int64_t position : extents.positions) {
        if (!reader.hasTime()) {
            break;
        }
        next = std::find_if(next, found.objects.end(),
                            [position](const FoundObject& object) { return object.start > position; });
        reader.setStatedPosition(position);
        if (next != found.objects.end() && next->head == position) {
            reader.readBehindKeyword(next->start, extents.stated);
        } else {
            reader.read(position, extents.stated);
        }
    }
    reader.setStatedPosition(-1);
    extents.hasShortNames = reader.hasShortNames();
    sortOut(extents.stated);
    auto known = extents.stated.begin();
    for (const FoundObject& object : found.objects) {
        known = std::find_if(known, extents.stated.end(),
                             [&object](const Extent& extent) { return extent.start >= object.start; });
        if (reader.hasTime() && (known == extents.stated.end() || known->start != object.start)) {
            reader.readBehindKeyword(object.start, extents.others);
        }
        if (object.head >= 0) {
            extents.heads.push_back(object.head);
        }
    }
    for (const std::int64_t table : found.tables) {
        if (const auto extent = reader.hasTime() ? reader.readTable(table) : std::nullopt) {
            extents.others.push_back(*extent);
        }
    }
    for (const std::int64_t range : found.ranges) {
        if (const auto hole = reader.readHole(range)) {
            extents.holes.push_back(*hole);
        }
    }
    extents.isComplete =
        found.isComplete && reader.hasTime() && !document.getDocImpl()->source.hasDoubtfulSections;
    return extents;
}

// Where the references begin, as the end of the signed part says. Some readers look for that only at the very
// end of the file. Without it they search the file for objects, and find others than everybody else.
std::optional<std::int64_t> startOfReferences(PDFDocument& document, const CheckedByteRange& range,
                                              const FirstObject& first) {
    std::istream& file = *document.getIstream();
    const std::string text = signedEnd(file, range);
    constexpr std::string_view word = "startxref";
    const std::size_t found = text.rfind(word);
    if (found == std::string::npos) {
        return std::nullopt;
    }
    ByteCursor cursor(std::string_view(text).substr(found + word.size()));
    const std::int64_t header = document.getDocImpl()->source.reader->headerOffset();
    const std::int64_t stated = readInteger(cursor).value_or(-1);
    std::int64_t read = 0;
    const bool isForWeb = beginsInFront(file, first, range.end(), stated, read) ||
                          beginsInFront(file, first, range.length1 + range.length2, stated, read);
    countParsed(document, read);
    return isForWeb ? std::nullopt : std::optional(header + stated);
}

}  // namespace

void countParsed(PDFDocument& document, std::int64_t bytes) {
    constexpr std::int64_t slowness = 8;  // beside bytes that are only read
    document.getDocImpl()->source.judgedBytes += slowness * bytes;
}

std::string withWholeEscapes(std::string_view name) {
    std::string text;
    for (std::size_t at = 0; at < name.size(); ++at) {
        text += name[at];
        const auto isDigitAt = [&](std::size_t place) {
            return place < name.size() &&
                   quillmark::hexDigitValue(static_cast<unsigned char>(name[place])) >= 0;
        };
        if (name[at] == '#' && isDigitAt(at + 1) && !isDigitAt(at + 2)) {
            text += {name[at + 1], '0'};
            at += 2;
        }
    }
    return text;
}

bool isReadAs(std::string_view name, std::string_view meant) {
    if (name.find_first_of("#\x80\xFF") == std::string_view::npos) {
        return name == meant;
    }
    std::string text = withWholeEscapes(name.substr(0, name.find_first_of("\x80\xFF")));
    std::ranges::replace(text, '#', '%');  // which cannot stand in a name
    text = quillmark::withoutEscapes(text);
    return text.substr(0, text.find('\0')) == meant;  // "/Length#00" ends there, too
}

bool hidesLetters(std::string_view written) {
    const std::string name = withWholeEscapes(written);
    for (std::size_t at = name.find('#'); at != std::string::npos; at = name.find('#', at + 1)) {
        const auto bytes = quillmark::bytesOfHex(std::string_view(name).substr(at + 1, 2));
        const int c = bytes && bytes->size() == 1 ? bytes->front() : ' ';
        if (c == 0 || isDecimalDigit(c) || ((c | 0x20) >= 'a' && (c | 0x20) <= 'z')) {
            return true;
        }
    }
    return false;
}

bool isReadOtherwise(PDFDictionary& stream) {
    const auto isOdd = [](const auto& entry) {
        return entry.first == "/F" || entry.first == "/DP" || hidesLetters(entry.first) ||
               entry.first.find_first_of("\x80\xFF") != std::string::npos;
    };
    const auto hasOdd = [&](PDFObject* value) {
        const auto* const dictionary = followed<PDFDictionary>(value);
        return dictionary && std::ranges::any_of(dictionary->entries(), isOdd);
    };
    PDFObject* const parameters = entry(&stream, "/DecodeParms");
    const auto* const list = objectAs<PDFObjectArray>(parameters);
    return hasOdd(&stream) || hasOdd(parameters) ||
           (list &&
            std::ranges::any_of(list->elements, [&](const auto& element) { return hasOdd(element.get()); }));
}

namespace {

const ObjectExtents& extentsOf(PDFDocument& document) {
    auto& known = document.getDocImpl()->source.extents;
    if (!known) {
        known = std::make_shared<const ObjectExtents>(readExtents(document, *document.getIstream()));
    }
    return *known;
}

}  // namespace

std::vector<std::int64_t> endsOfObjects(PDFDocument& document, std::istream& file,
                                        const std::vector<FoundObject>& objects,
                                        const std::vector<std::int64_t>& starts) {
    ExtentReader reader(document, file, objects);
    std::vector<std::int64_t> ends;
    for (std::size_t i = 0; i < starts.size(); ++i) {
        std::vector<Extent> extents;
        if (i > 0 && starts[i] == starts[i - 1]) {
            ends.push_back(ends.back());
            continue;
        }
        if (reader.hasTime()) {
            reader.readBehindKeyword(starts[i], extents);
        }
        const auto first = std::ranges::min_element(extents, {}, &Extent::end);
        ends.push_back(first == extents.end() || first->end > lengthOf(file) ? starts[i] : first->end);
    }
    return ends;
}

namespace {

// The digest is that of the bytes around the hole, joined. So it stays the same when somebody takes the hole
// out and puts it in elsewhere, and all references between these places then lead to other objects. But what
// the signer wrote of his hole is signed, too.
bool isElsewhere(const StatedHole& hole, const CheckedByteRange& range) {
    return hole.statedAt < range.end() && hole.start >= 0 &&
           hole.rest == range.length1 + range.length2 - hole.start &&
           (hole.start != range.length1 || hole.end != range.offset2);
}

// The digest is also that of the joined bytes as a file of their own, which somebody may have signed as such.
// What follows the hole stands elsewhere there, so that the same numbers may lead to other references, or to
// other objects. In honest files nothing comes behind the references, but for the way to them.
bool isOtherWithoutHole(PDFDocument& document, const CheckedByteRange& range, std::int64_t references,
                        const ObjectExtents& known) {
    std::istream& file = *document.getIstream();
    const FoundParts& found = partsOf(document, file);
    const std::int64_t end = range.end(), hole = range.offset2 - range.length1;
    const bool areInFront = references < range.length1;  // of a file for the web, which has more at its end
    std::int64_t section = areInFront ? end : references;
    for (const std::int64_t other : document.getDocImpl()->source.sectionPositions) {
        section = areInFront && other >= range.length1 ? std::min(section, other) : section;
    }
    constexpr std::int64_t usual = 2;  // the section, and "startxref"
    ByteCursor cursor(file);
    std::int64_t parts =
        std::ranges::upper_bound(found.tables, end) - std::ranges::upper_bound(found.tables, section);
    for (auto object = std::ranges::upper_bound(found.objects, section, {}, &FoundObject::start);
         object != found.objects.end() && object->start < end && parts <= usual; ++object) {
        cursor.seek(object->start);
        const int next = cursor.peek();  // compressed data may hold the keyword by chance
        parts += object->head >= 0 || next == '<' || next == '%' || isWhite(next) ? 1 : 0;
    }
    std::int64_t budget = 4 * lengthOf(file) + 1'000'000;  // many may lead to the same blanks
    const auto partAt = [&](std::int64_t position) -> std::optional<std::int64_t> {
        constexpr std::int64_t table = -1;
        cursor.seek(position);
        const auto number = readInteger(cursor);
        const bool isObject = number && readInteger(cursor);
        const std::string word = readToken(cursor);
        budget -= cursor.position() - position;
        countParsed(document, cursor.position() - position);
        return isObject && word == "obj"   ? number
               : !number && word == "xref" ? std::optional(table)
                                           : std::nullopt;
    };
    if (parts > usual || (section < end - hole && partAt(section + hole))) {
        return true;
    }
    // Only plain references name the object that stands at their place.
    const bool arePlain = known.references == ReferenceReading::PLAIN;
    return areInFront &&
           std::any_of(std::ranges::lower_bound(known.positions, range.length1),
                       std::ranges::lower_bound(known.positions, end - hole), [&](std::int64_t position) {
                           const auto other = partAt(position + hole);
                           return budget < 0 ||
                                  (other && (!arePlain || partAt(position).value_or(*other) == *other));
                       });
}

}  // namespace

bool hasPlainReferences(PDFDocument& document) {
    return extentsOf(document).references == ReferenceReading::PLAIN;
}

bool hasDoubtfulContents(PDFDocument& document) {
    return extentsOf(document).hasShortNames;
}

namespace {

// Who misses an object searches the file, also for the ends of contents, and wants each on a line of its own.
std::vector<Extent> readSearched(PDFDocument& document, const ObjectExtents& known) {
    std::istream& file = *document.getIstream();
    const std::vector<FoundObject>& objects = partsOf(document, file).objects;
    std::vector<Extent> searched;
    if (known.references == ReferenceReading::PLAIN && !hasLostReferences(document, file, objects)) {
        return searched;
    }
    ExtentReader reader(document, file, objects, true);
    for (const auto* const extents : {&known.stated, &known.others}) {
        for (const Extent& extent : *extents) {
            if (extent.endsInLine && reader.hasTime()) {
                reader.readBehindKeyword(extent.start, searched);
            }
        }
    }
    if (!reader.hasTime()) {
        searched.push_back({0, std::numeric_limits<std::int64_t>::max()});
    }
    return searched;
}

// Nothing where such a line stands between the last of these contents and the hole.
std::span<const Extent> searchedBefore(PDFDocument& document, const ObjectExtents& known, std::int64_t hole) {
    std::int64_t last = 0;
    for (const auto* const extents : {&known.stated, &known.others}) {
        for (const Extent& extent : *extents) {
            last = extent.endsInLine && extent.start < hole ? std::max(last, extent.start) : last;
        }
    }
    if (last == 0 || ExtentReader(document, *document.getIstream(), {}).endOfContent(last) < hole) {
        return {};
    }
    if (!known.searched) {
        known.searched = readSearched(document, known);
    }
    return *known.searched;
}

}  // namespace

bool isReadAsContent(PDFDocument& document, const CheckedByteRange& range) {
    const ObjectExtents& known = extentsOf(document);
    // A length that was written after the signature is that of a later content.
    const auto reachesHole = [&](const Extent& extent) {
        return extent.start <= range.length1 && extent.end > range.length1 && extent.lengthAt < range.end();
    };
    const auto own = std::ranges::find_if(known.stated, reachesHole);
    const auto references = startOfReferences(document, range, known.first);
    if (!known.isComplete || known.references == ReferenceReading::DIFFERENT || !references ||
        isOtherWithoutHole(document, range, *references, known) || own == known.stated.end() ||
        std::any_of(own + 1, known.stated.end(), reachesHole) ||
        std::ranges::any_of(known.others, reachesHole) ||
        std::ranges::any_of(known.holes, [&](const StatedHole& hole) { return isElsewhere(hole, range); })) {
        return true;
    }
    const auto beginInside = [&](const std::vector<std::int64_t>& positions) {
        const auto next = std::ranges::upper_bound(positions, own->start);
        return next != positions.end() && *next < range.offset2;
    };
    return beginInside(known.positions) || beginInside(known.heads) ||
           std::ranges::any_of(searchedBefore(document, known, range.length1), reachesHole);
}

}  // namespace PDF_Base
