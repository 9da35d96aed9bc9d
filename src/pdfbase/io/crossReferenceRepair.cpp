// SourceScan goes through the source from its start, and notes where each object stands. It reads only
// trailers, catalogs, cross-reference streams and object streams, and skips the contents of all other
// streams. The places become a new cross-reference section. This section has all objects, or only the lost
// ones when the document can be opened without them.

#include "pdfbase/io/crossReferenceRepair.h"

#include <algorithm>
#include <array>
#include <optional>
#include <set>
#include <sstream>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "pdfbase/document/documentState.h"
#include "pdfbase/io/crossReferenceWriter.h"
#include "pdfbase/io/fileRange.h"
#include "pdfbase/io/objectParser.h"
#include "pdfbase/io/objectStream.h"
#include "pdfbase/io/objectWriter.h"
#include "pdfbase/io/reader.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/syntax/characterClass.h"

namespace PDF_Base {

namespace {

// Returns the references in the file whose generation isn't 0. Object streams aren't decoded, because
// references with such a generation are rare there.
std::set<IndirectObj> laterGenerations(std::istream& source) {
    std::set<IndirectObj> named;
    ByteCursor cursor(source);
    std::optional<std::int64_t> number, generation;
    for (std::string token = readToken(cursor); !token.empty(); token = readToken(cursor)) {
        if (token == "R" && number && generation.value_or(0) > 0) {
            named.emplace(static_cast<unsigned>(*number), static_cast<unsigned>(*generation));
        }
        ByteCursor digits{std::string_view(token)};
        number =
            std::exchange(generation, isDecimalDigit(digits.peek()) ? readInteger(digits) : std::nullopt);
    }
    return named;
}

// Whether object 1 is lost because the rows of a table are miscounted. Some scanners write "1 7" where "0 7"
// is right, so that each row has the number of the next object. Object 1 then seems to be deleted, and stands
// at the place of object 2.
bool isFirstMiscounted(const SourceState& state, ByteCursor& cursor) {
    const auto known = state.xrefEntries.lower_bound({1, 0});
    if (state.possibleFirst == 0 || (known != state.xrefEntries.end() && known->first.number == 1)) {
        return false;
    }
    cursor.seek(state.possibleFirst);
    return readInteger(cursor) == 1 && readInteger(cursor) && readToken(cursor) == "obj";
}

// Returns the numbers of the objects for which the cross references are wrong. Either no object with this
// number stands at the stated place. Or the object there has generation 0, but the cross references state
// another generation, which no reference in the file uses. Or the object only seems to be deleted.
std::set<unsigned> misplacedObjects(const SourceState& state, std::istream& source) {
    std::vector<std::pair<std::int64_t, IndirectObj>> places;  // sorted, so that the file is read forwards
    for (const auto& [reference, entry] : state.xrefEntries) {
        if (entry.kind == XRefEntry::AT_OFFSET && reference.number > 0) {
            places.emplace_back(entry.location, reference);
        }
    }
    std::sort(places.begin(), places.end());
    ByteCursor cursor(source);
    std::set<unsigned> misplaced;
    if (isFirstMiscounted(state, cursor)) {
        misplaced.insert(1);
    }
    // How many more bytes may be read. In a hostile file, thousands of places may lie in one long comment. At
    // each of them, the comment would be read to its end.
    std::int64_t readable = 4 * lengthOf(source) + 1'000'000;
    // The start of the object that was read last. Places in the white space before it lead to it, too.
    std::int64_t reached = -1;
    std::int64_t standing = -1;   // the number of that object; -1 when no object stands there
    std::int64_t generation = 0;  // the generation of that object
    std::optional<std::set<IndirectObj>> named;
    for (const auto& [offset, reference] : places) {
        if (offset > reached) {
            cursor.seek(offset);
            cursor.skipWhite();
            reached = cursor.position();
            standing = readable > 0 ? readInteger(cursor).value_or(-1) : -1;
            generation = standing >= 0 ? readInteger(cursor).value_or(-1) : -1;
            if (generation < 0 || readToken(cursor) != "obj") {
                standing = -1;
            }
            readable -= cursor.position() - reached;
        }
        if (standing != reference.number) {
            misplaced.insert(reference.number);
        } else if (generation == 0 && reference.generation > 0) {
            if (!named) {
                named = laterGenerations(source);
            }
            if (!named->contains(reference)) {
                misplaced.insert(reference.number);
            }
        }
    }
    return misplaced;
}

// Whether the end of the file may be missing, because the last bytes don't look like the end of a PDF file.
// Also true for a complete file when other programs appended bytes that hide its end.
bool mayLackEnd(std::istream& source) {
    constexpr std::int64_t usualEnd = 1024;
    const std::int64_t length = lengthOf(source);
    std::string end;
    const bool isRead = readRange(source, std::max<std::int64_t>(0, length - usualEnd),
                                  std::min(length, usualEnd), [&end](std::string_view block) {
                                      end += block;
                                      return true;
                                  });
    const std::size_t start = end.rfind("startxref");
    return isRead && (start == std::string::npos || end.find(" obj", start) != std::string::npos);
}

// Whether the document or its first page can't be found through the cross references. Returns false for a
// protected document that needs another key, because its cross references could be read.
bool isBroken(PDFDocument& document, int loadResult) {
    return loadResult == LOAD_DONE ? !document.getPage(1) : foundNoDocument(loadResult);
}

constexpr std::string_view closing = "endstream";
constexpr auto lengthOfClosing = static_cast<std::int64_t>(closing.size());

class SourceScan {
public:
    explicit SourceScan(std::istream& source)
        : cursor_(source), unpacking_(lengthOf(source)), searchable_(4 * lengthOf(source)) {}

    // Reads the source. Returns false when no document can be made of what was found.
    bool run();

    // For a document that can be opened. Keeps only the misplaced objects, and the objects with higher
    // numbers than the document's cross references have. An object stream that holds such an object is kept,
    // too, when the cross references lack this stream. All other objects are dropped, because some of them
    // may have been deleted on purpose. Returns false when no object is left.
    bool keepOnly(const std::set<unsigned>& misplaced, const SourceState& state);

    std::int64_t headerOffset() const { return header_; }
    bool lacksEnd() const { return lacksEnd_; }

    CrossReferenceRows objects;  // not empty when run() and keepOnly() have returned true
    PDFSmartPtr<PDFDictionary> trailer = makeObject<PDFDictionary>();
    bool hasObjectStreams = false;

private:
    struct Part {
        enum Kind { NONE, OBJECT, TRAILER } kind = NONE;
        unsigned number = 0;
        std::int64_t start = 0;  // the position behind "obj" or "trailer"
        bool isStructure = false;
    };

    bool findHeader();
    void beginObject(unsigned number, unsigned generation, std::int64_t position);
    void endPart(std::int64_t end);
    void passText();
    void passStream(std::int64_t keyword);
    bool passPlainContent();
    void passStatedContent(std::int64_t start, PDFObject* stated);
    std::int64_t lengthBehind(const PDFIndirect& reference);
    void listObjectStream(unsigned number, PDFDictionary& dictionary, const std::string& content);
    std::string read(std::int64_t from, std::int64_t to);
    PDFSmartPtr<PDFDictionary> dictionaryIn(std::int64_t from, std::int64_t to);
    void keepTrailer(PDFDictionary& dictionary);
    bool chooseCatalog();

    ByteCursor cursor_;
    UnpackingBudget unpacking_;
    std::int64_t searchable_;        // how many more bytes passStatedContent() may search
    std::int64_t damagedUntil_ = 0;  // before this position, passText() has found a text without an end
    PDFDocument owner_;              // an empty document; the references that are read belong to it
    std::int64_t header_ = 0;
    bool lacksEnd_ = false;
    Part part_;
    std::vector<PDFSmartPtr<PDFIndirect>> roots_;  // the /Root of each trailer
    std::optional<unsigned> catalog_;              // the number of the last catalog
};

bool SourceScan::findHeader() {
    constexpr std::int64_t farthest = 12 * 1024;
    constexpr std::string_view header = "%PDF-";
    const bool found = cursor_.skipBehind(header, farthest);
    header_ = cursor_.position() - static_cast<std::int64_t>(header.size());
    return found;
}

bool SourceScan::run() {
    if (!findHeader()) {
        return false;
    }
    struct Number {
        std::int64_t position;
        std::optional<unsigned> value;
    };
    std::array<Number, 2> before{};  // the last two tokens, with their values if they were numbers
    bool closedDictionary = false;
    for (;;) {
        skipSpace(cursor_);
        const std::int64_t position = cursor_.position();
        const std::string token = readToken(cursor_);
        if (token.empty()) {
            break;
        }
        if (token == "obj" && before[0].value && before[1].value && *before[1].value <= 65'535) {
            endPart(before[0].position);
            beginObject(*before[0].value, *before[1].value, before[0].position);
        } else if (token == "endobj" || token == "trailer" || token == "startxref") {
            endPart(position);
            lacksEnd_ = lacksEnd_ && token != "startxref";
            part_.kind = token == "trailer" ? Part::TRAILER : Part::NONE;
            part_.start = cursor_.position();
        } else if (token == "(" && part_.kind != Part::NONE) {
            passText();
        } else if (token == "stream" && closedDictionary && part_.kind == Part::OBJECT) {
            passStream(position);
        } else if (token == "/ObjStm" || token == "/XRef" || token == "/Catalog") {
            part_.isStructure = true;
        }
        closedDictionary = token == ">>";
        before = {before[1], {position, std::nullopt}};
        constexpr std::size_t mostDigits = 7;  // of an object number; a few zeros may stand in front
        if (token.size() <= mostDigits + 3 && std::all_of(token.begin(), token.end(), isDecimalDigit)) {
            const std::int64_t value = std::stoll(token);
            before[1].value =
                value <= highestObjectNumber ? std::optional(static_cast<unsigned>(value)) : std::nullopt;
        }
    }
    endPart(cursor_.position());
    // The object streams of a protected document can't be read without its password, so the repair fails.
    return !cursor_.failed() && chooseCatalog() && !(hasObjectStreams && trailer->getValueOf("/Encrypt"));
}

bool SourceScan::keepOnly(const std::set<unsigned>& misplaced, const SourceState& state) {
    const CrossReferenceRows all = std::move(objects);
    objects.clear();
    hasObjectStreams = false;
    for (const auto& [number, row] : all) {
        if (!misplaced.contains(number) && number < state.nextObjectNumber) {
            continue;
        }
        objects.emplace(number, row);
        if (row.kind == 2) {
            hasObjectStreams = true;
            const auto container = static_cast<unsigned>(row.location);
            if (!state.xrefEntries.contains({container, 0}) && all.contains(container)) {
                objects.emplace(container, all.at(container));
            }
        }
    }
    trailer = state.trailer->clone(true).get();
    trailer->remove("/XRefStm");
    const auto previous = makeObject<PDFNumeric>(static_cast<long>(state.startXref));
    previous->keepSourceText(std::to_string(state.startXref));  // keeps large numbers exact
    trailer->put("/Prev", previous.get());
    return !objects.empty();
}

void SourceScan::beginObject(unsigned number, unsigned generation, std::int64_t position) {
    part_ = {Part::OBJECT, number, cursor_.position(), false};
    lacksEnd_ = true;
    if (number > 0) {
        objects[number] = {1, position - header_, generation};
    }
}

void SourceScan::endPart(std::int64_t end) {
    const Part part = std::exchange(part_, {});
    if (part.kind != Part::TRAILER && !part.isStructure) {
        return;
    }
    const auto dictionary = dictionaryIn(part.start, end);
    if (dictionary && part.kind == Part::TRAILER) {
        keepTrailer(*dictionary);
    } else if (dictionary && dictionary->isType(PDFName("/Catalog"))) {
        catalog_ = part.number;
    }
}

// Goes behind the end of a text, because its words may look like an object. When the object or a stream in it
// ends or begins first, the text is damaged: the cursor then stays where it is.
void SourceScan::passText() {
    const std::int64_t start = cursor_.position();
    if (start < damagedUntil_) {
        return;
    }
    std::string last(6, ' ');  // the last characters
    for (int open = 1; open > 0;) {
        const int c = cursor_.get();
        last.erase(0, 1) += static_cast<char>(c);
        if (c == ByteCursor::atEnd || last == "endobj" || last == "stream") {
            damagedUntil_ = cursor_.position();
            cursor_.seek(start);
            return;
        }
        if (c == '\\') {
            cursor_.get();
        }
        open += c == '(' ? 1 : c == ')' ? -1 : 0;
    }
}

// Goes behind the end of a stream. Text in its content may look like an object, but doesn't count as one.
// Only object streams hold objects, and the dictionary of a cross-reference stream is also a trailer.
void SourceScan::passStream(std::int64_t keyword) {
    if (!skipLineEnd(cursor_)) {
        return;
    }
    const std::int64_t start = cursor_.position();
    const bool isPlain = passPlainContent();
    const Part part = std::exchange(part_, {});
    const auto dictionary = part.isStructure || !isPlain ? dictionaryIn(part.start, keyword) : nullptr;
    if (dictionary && !isPlain) {
        passStatedContent(start, dictionary->getValueOf("/Length"));
    }
    if (dictionary && dictionary->isType(PDFName("/XRef"))) {
        keepTrailer(*dictionary);
        objects.erase(part.number);
    } else if (dictionary && dictionary->isType(PDFName("/ObjStm"))) {
        listObjectStream(part.number, *dictionary, read(start, cursor_.position()));
    }
}

// Steps behind the next "endstream". Returns false when the content itself has the word "stream". The content
// may then be an attached PDF file with streams of its own, and may go on behind this "endstream".
bool SourceScan::passPlainContent() {
    bool isPlain = true;
    while (cursor_.skipBehind("stream")) {
        const std::int64_t end = cursor_.position();
        cursor_.seek(end - lengthOfClosing);
        if (cursor_.skipBehind(closing, end)) {
            break;
        }
        isPlain = false;
    }
    return isPlain;
}

// Goes on from the first "endstream" in a content to the one to which the stated length leads. If the file
// was cut off inside an attached PDF file, goes to the end of the whole file. Otherwise the cursor stays
// where it is. This function isn't called for contents without the word "stream". They end at the first
// "endstream", whatever length they state: when a transfer has changed the line ends, all lengths are wrong,
// and some of them lead to the end of a later stream.
void SourceScan::passStatedContent(std::int64_t start, PDFObject* stated) {
    constexpr std::int64_t mostBlanks = 16;  // between the content and "endstream"
    const std::int64_t first = cursor_.position();
    const std::int64_t limit = first + searchable_;
    const auto* const reference = objectAs<PDFIndirect>(stated);
    std::int64_t length = 0;
    std::int64_t blanks = 0;
    do {
        length = reference ? lengthBehind(*reference) : integerIn(stated).value_or(0);
        length = std::max<std::int64_t>(length, 0);
        const std::int64_t end = cursor_.position() - lengthOfClosing;
        blanks = end - start - length;
        if (blanks >= 0 && blanks <= mostBlanks && std::ranges::all_of(read(end - blanks, end), isWhite)) {
            return;
        }
    } while ((reference || blanks < 0) && cursor_.skipBehind(closing, limit));
    const std::int64_t reached = cursor_.position();
    searchable_ -= reached - first;
    const bool isCutOff = cursor_.peek() == ByteCursor::atEnd && length >= reached - start - mostBlanks;
    if (!isCutOff || !read(start, start + 5).starts_with("%PDF-")) {
        cursor_.seek(first);
    }
}

// Returns the length of the stream that ends at the cursor. `reference` leads to the object that holds
// this length. Most programs write this object directly behind the stream. Returns 0 when it isn't there.
std::int64_t SourceScan::lengthBehind(const PDFIndirect& reference) {
    constexpr std::int64_t longest = 64;
    const std::string text = read(cursor_.position(), cursor_.position() + longest);
    ByteCursor behind{std::string_view(text)};
    const bool isFound = readToken(behind) == "endobj" && readInteger(behind) == reference.getNumber() &&
                         readInteger(behind) == reference.getGeneration() && readToken(behind) == "obj";
    return isFound ? readInteger(behind).value_or(0) : 0;
}

void SourceScan::listObjectStream(unsigned number, PDFDictionary& dictionary, const std::string& content) {
    hasObjectStreams = true;
    const auto size = static_cast<std::int64_t>(content.size());
    const std::int64_t length = integerIn(dictionary.getValueOf("/Length")).value_or(size);
    const auto stream = makeObject<PDFStream>(&dictionary, content.data(),
                                              static_cast<long>(std::clamp<std::int64_t>(length, 0, size)));
    if (const auto contained = ObjectStream::read(*stream, unpacking_)) {
        unsigned index = 0;
        for (const unsigned inside : contained->numbers()) {
            objects[inside] = {2, number, index++};
        }
    }
}

PDFSmartPtr<PDFDictionary> SourceScan::dictionaryIn(std::int64_t from, std::int64_t to) {
    const std::string text = read(from, to);
    ByteCursor cursor{std::string_view(text)};
    return PDFSmartPtr<PDFDictionary>(readFileObject(cursor, &owner_).get());
}

std::string SourceScan::read(std::int64_t from, std::int64_t to) {
    const PositionGuard guard(cursor_);
    cursor_.seek(from);
    std::string text;
    while (cursor_.position() < to && cursor_.peek() != ByteCursor::atEnd) {
        text += static_cast<char>(cursor_.get());
    }
    return text;
}

// Takes over /Info, /ID and /Encrypt from a trailer, and notes its /Root. When this trailer lacks one of
// these entries, the entry of an earlier trailer stays, because the damage may have destroyed the later one.
void SourceScan::keepTrailer(PDFDictionary& dictionary) {
    for (const char* key : {"/Info", "/ID", "/Encrypt"}) {
        PDFObject* const value = dictionary.getValueOf(key);
        if (isPresent(value)) {
            trailer->store(key, value);
        }
    }
    if (auto* const root = objectAs<PDFIndirect>(dictionary.getValueOf("/Root"))) {
        roots_.emplace_back(root);
    }
}

bool SourceScan::chooseCatalog() {
    while (!roots_.empty() && !objects.contains(roots_.back()->getNumber())) {
        roots_.pop_back();
    }
    if (roots_.empty() && catalog_ && objects.contains(*catalog_)) {
        const CrossReferenceRow& found = objects[*catalog_];
        roots_.push_back(makeObject<PDFIndirect>(*catalog_, found.kind == 1 ? found.last : 0U, &owner_));
    }
    if (!roots_.empty()) {
        trailer->store("/Root", roots_.back().get());
    }
    return !roots_.empty();
}

}  // namespace

SourceDamage damageOf(PDFDocument& document, int loadResult, std::istream& source) {
    const SourceState& state = document.getDocImpl()->source;
    const bool isUpdate = !isBroken(document, loadResult);
    std::set<unsigned> misplaced;
    if (isUpdate) {
        if (loadResult == LOAD_DONE) {
            misplaced = misplacedObjects(state, source);
        }
        if (misplaced.empty() && (loadResult != LOAD_DONE || !mayLackEnd(source))) {
            return {};
        }
    }
    source.clear();
    SourceScan scan(source);
    const bool isFound = scan.run();
    SourceDamage damage{.hasWrongReferences = !isUpdate || !misplaced.empty(), .lacksEnd = scan.lacksEnd()};
    if (!isFound || !damage.hasWrongReferences || (isUpdate && !scan.keepOnly(misplaced, state))) {
        return damage;
    }
    unsigned next = scan.objects.rbegin()->first + 1;
    if (isUpdate) {
        next = std::max(next, state.nextObjectNumber);
    } else {
        scan.objects[0] = {0, 0, 65'535};
    }
    if (scan.hasObjectStreams) {
        scan.trailer->put("/Type", new PDFName("/XRef"));
    }
    const unsigned size = scan.trailer->isType(PDFName("/XRef")) ? next + 1 : next;
    const std::int64_t length = lengthOf(source);
    std::ostringstream section;
    const SameNumbers numbers;
    const OutputSecurity plain;
    PDFWriter writer(section, numbers, plain, {});
    writer.put("\n");
    writeSectionEnd(writer, *scan.trailer, scan.headerOffset() - length, std::move(scan.objects), size, next);
    damage.missingReferences = length < 0 ? std::string() : section.str();
    return damage;
}

std::set<unsigned> numbersOfObjectsIn(std::istream& source) {
    source.clear();
    SourceScan scan(source);
    static_cast<void>(scan.run());  // the objects count even when no document can be made of them
    std::set<unsigned> numbers;
    for (const auto& [number, row] : scan.objects) {
        numbers.insert(number);
    }
    return numbers;
}

}  // namespace PDF_Base
