// Loading: find the header, read the cross references, open the document's security, read the catalog. Later
// each object is read at its offset or taken out of its object stream, decrypted, and kept in its entry.

#include "pdfbase/io/reader.h"

#include <algorithm>
#include <array>
#include <fstream>
#include <set>
#include <vector>

#include "pdfbase/codecs/filterEngine.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/io/crossReferenceReader.h"
#include "pdfbase/io/objectParser.h"
#include "pdfbase/io/objectStream.h"
#include "pdfbase/io/sourceContents.h"
#include "pdfbase/io/structureReader.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/security/cryptFilters.h"
#include "pdfbase/syntax/characterClass.h"
#include "pdfbase/syntax/keySearch.h"

namespace PDF_Base {

namespace {

bool isAt(ByteCursor& cursor, std::string_view word) {
    const PositionGuard guard(cursor);
    return cursor.skipBehind(word, cursor.position() + static_cast<std::int64_t>(word.size()));
}

constexpr std::string_view closing = "endstream";

// Whether a reference leads to another one, which some readers don't follow.
bool isChain(PDFObject* value, const SourceState& source) {
    const auto* const reference = objectAs<PDFIndirect>(value);
    const auto entry =
        reference ? source.xrefEntries.find(reference->getReference()) : source.xrefEntries.end();
    return entry != source.xrefEntries.end() && objectAs<PDFIndirect>(entry->second.object.get());
}

enum class Unpacking { PLAIN, PRIVATE, DIFFERENT };

// Where a reader doesn't know the name of a filter, it shows nothing, or the content as it is.
Unpacking unpackingOf(PDFDictionary& parameters, const SourceState& source) {
    const auto reading = [&](PDFObject* filter) {
        const auto* const name = followed<PDFName>(filter);
        const std::string_view text = name ? std::string_view(name->text()) : "";
        if (text.empty() || isChain(filter, source) || text.find_first_of("#\x80\xFF") != text.npos) {
            return Unpacking::DIFFERENT;
        }
        const bool isKnown = isStandardFilter(text) || (source.encrypted && text == "/Crypt");
        return isKnown ? Unpacking::PLAIN : text == "/Crypt" ? Unpacking::DIFFERENT : Unpacking::PRIVATE;
    };
    PDFObject* const filter = parameters.getValueOf("/Filter");
    const auto* const list = followed<PDFObjectArray>(filter);
    if (list && list->elements.size() > mostFilters) {
        return Unpacking::DIFFERENT;
    }
    auto result = filter && !list ? reading(filter) : Unpacking::PLAIN;
    for (const auto& element : list ? list->elements : std::vector<PDFSmartPtr<PDFObject>>()) {
        result = std::max(result, reading(element.get()));
    }
    return result == Unpacking::PRIVATE && nameOf(&parameters, "/Subtype") == "/Form" ? Unpacking::DIFFERENT
                                                                                      : result;
}

// Whether a page shows a content with a private filter.
bool hasPrivateContents(const PDFDocImpl& document) {
    const std::set<unsigned>& known = document.source.privateContents;
    const auto isKnown = [&known](PDFObject* part) {
        const auto* const reference = objectAs<PDFIndirect>(part);
        return reference && known.contains(reference->getNumber());
    };
    std::set<const PDFObjectArray*> seen;  // pages may share them
    return !known.empty() && std::ranges::any_of(document.pages.pageList, [&](const auto& page) {
        PDFObject* const contents =
            page->getPageDic() ? page->getPageDic()->getValueOf("/Contents") : nullptr;
        const auto* const parts = followed<PDFObjectArray>(contents);
        return isKnown(contents) ||
               (parts && seen.insert(parts).second &&
                std::ranges::any_of(parts->elements, [&](const auto& part) { return isKnown(part.get()); }));
    });
}

bool isContentEnd(ByteCursor& cursor) {
    cursor.skipWhite();
    return isAt(cursor, closing);
}

struct Header {
    std::int64_t offset;
    std::string version;  // "%PDF-1.4"; empty when it is none that we know
};

// Some take the last of several values in an object.
bool isValueNext(ByteCursor& cursor) {
    const PositionGuard guard(cursor);
    const std::string token = readToken(cursor);
    if (token.empty() || isDecimalDigit(token.front())) {  // a number may begin the next object
        return !token.empty() && (!readInteger(cursor) || readToken(cursor) != "obj");
    }
    return std::string_view("/[<(").find(token.front()) != std::string_view::npos || token == "null" ||
           token == "true" || token == "false" || token == "R";
}

// "%PDF-2.0", for example.
bool isLaterVersion(std::string_view header) {
    return header.size() == 8 && header > "%PDF-1.7" && isDecimalDigit(header[5]) && header[6] == '.' &&
           isDecimalDigit(header[7]);
}

// Lines end at line feeds only. One without an end in sight is the last that is looked at.
std::optional<Header> findHeader(ByteCursor& cursor, bool acceptsLaterVersions) {
    constexpr int lines = 12;
    constexpr std::size_t longestLine = 1023;
    for (int i = 0; i < lines; ++i) {
        const std::int64_t start = cursor.position();
        std::string line;
        while (line.size() < longestLine && cursor.peek() != '\n' && cursor.peek() != ByteCursor::atEnd) {
            line += static_cast<char>(cursor.get());
        }
        if (const std::size_t at = line.find("%PDF-"); at != std::string::npos) {
            Header header{start + static_cast<std::int64_t>(at), {}};
            for (char minor = '0'; minor <= '7' && header.version.empty(); ++minor) {
                const std::string version = std::string("%PDF-1.") + minor;
                if (line.find(version) != std::string::npos) {
                    header.version = version;
                }
            }
            const std::string version = line.substr(at, 8);
            if (header.version.empty() && acceptsLaterVersions && isLaterVersion(version)) {
                header.version = version;
            }
            return header;
        }
        if (!cursor.skip('\n')) {
            break;
        }
    }
    return std::nullopt;
}

// A signature's /Contents is never encrypted: it is made after everything else.
bool isSignatureValue(const PDFDictionary& dictionary, const std::string& key) {
    return key == "/Contents" && dictionary.getValueOf("/ByteRange");
}

// Gives what to put in place of the value.
PDFSmartPtr<PDFObject> decryptStrings(PDFObject* value, const PDFEncrypt& security,
                                      const IndirectObj& reference) {
    if (const auto* string = objectAs<PDFString>(value)) {
        const auto plain = security.decrypt(reference, string->bytes());
        return plain ? makeFileString(*plain, string->getStringType()) : PDFSmartPtr<PDFObject>(value);
    }
    if (auto* array = objectAs<PDFObjectArray>(value)) {
        for (auto& element : array->elements) {
            element = decryptStrings(element.get(), security, reference);
            element->setParent(array);
        }
    } else if (auto* dictionary = objectAs<PDFDictionary>(value)) {
        std::vector<std::pair<std::string, PDFSmartPtr<PDFObject>>> changed;
        for (const auto& [key, entry] : dictionary->entries()) {
            auto plain =
                isSignatureValue(*dictionary, key) ? entry : decryptStrings(entry.get(), security, reference);
            if (plain != entry) {
                changed.emplace_back(key, std::move(plain));
            }
        }
        for (const auto& [key, plain] : changed) {
            dictionary->store(key, plain.get());
        }
    }
    return PDFSmartPtr<PDFObject>(value);
}

// Some readers then show another object.
bool refersToOutdated(PDFObject* value, const SourceState& source) {
    const auto refers = [&](PDFObject* part) { return refersToOutdated(part, source); };
    if (const auto* const reference = objectAs<PDFIndirect>(value)) {
        return source.isOutdated(reference->getReference());
    }
    if (const auto* const array = objectAs<PDFObjectArray>(value)) {
        return std::ranges::any_of(array->elements, [&](const auto& part) { return refers(part.get()); });
    }
    const auto* const stream = objectAs<PDFStream>(value);
    const auto* const dictionary = stream ? stream->getParam() : objectAs<PDFDictionary>(value);
    return dictionary && std::ranges::any_of(dictionary->entries(),
                                             [&](const auto& entry) { return refers(entry.second.get()); });
}

// Marks an entry as being loaded, for as long as that takes.
class LoadingMark {
public:
    explicit LoadingMark(XRefEntry& entry) : entry_(entry) { entry_.loading = true; }
    ~LoadingMark() { entry_.loading = false; }
    LoadingMark(const LoadingMark&) = delete;
    LoadingMark& operator=(const LoadingMark&) = delete;

private:
    XRefEntry& entry_;
};

// Reading /Length, for example, asks for another object while the cursor stands in the middle of one; it then
// goes back there. Otherwise it stays, for the next object is often close by.
class CursorUse {
public:
    CursorUse(ByteCursor& cursor, int& uses) : cursor_(cursor), uses_(uses), position_(cursor.position()) {
        constexpr int deepest = 32;  // each takes its part of the stack
        if (uses_ == deepest) {
            throw Failure(Failure::READING, "The document's objects need each other without an end");
        }
        ++uses_;
    }
    ~CursorUse() {
        if (--uses_ > 0) {
            cursor_.seek(position_);
        }
    }
    CursorUse(const CursorUse&) = delete;
    CursorUse& operator=(const CursorUse&) = delete;

private:
    ByteCursor& cursor_;
    int& uses_;
    std::int64_t position_;
};

}  // namespace

// Others look for it among the first 1,024 bytes.
bool canPrecedeHeader(const std::string& bytes) {
    constexpr std::string_view version = "%PDF-1.4";
    const std::string file = bytes + std::string(version) + '\n';
    ByteCursor cursor{std::string_view(file)};
    const auto header = findHeader(cursor, false);
    return file.size() <= 1024 && header && header->version == version &&
           header->offset == static_cast<std::int64_t>(bytes.size());
}

PDFReader::PDFReader(std::istream& source, PDFDocImpl& document) : source_(&source), document_(document) {}

PDFReader::PDFReader(const char* path, PDFDocImpl& document)
    : ownedSource_(std::make_unique<std::ifstream>(path ? path : "", std::ios::binary)),
      source_(ownedSource_.get()),
      document_(document) {}

PDFReader::~PDFReader() = default;

int PDFReader::readDocument() {
    if (!source_->good()) {
        return LOAD_NOT_READABLE;
    }
    source_->seekg(0, std::ios::end);
    sourceLength_ = source_->tellg();
    source_->clear();
    if (sourceLength_ < 0) {
        return LOAD_NOT_READABLE;
    }
    document_.source.unpacking = UnpackingBudget(sourceLength_);
    cursor_ = std::make_unique<ByteCursor>(*source_);
    contents_ = std::make_unique<SourceContents>(*source_);

    SourceState& state = document_.source;
    const auto header = findHeader(*cursor_, state.acceptsLaterVersions);
    if (!header) {
        return LOAD_NO_PDF;
    }
    headerOffset_ = header->offset;
    cursor_->seek(0);
    while (cursor_->position() < headerOffset_) {
        state.preamble += static_cast<char>(cursor_->get());
    }
    state.headerVersion = header->version;
    if (header->version.empty()) {
        return LOAD_NO_PDF;
    }
    {
        const CursorUse use(*cursor_, cursorUses_);
        const int result = CrossReferenceReader(*cursor_, document_, headerOffset_, sourceLength_).read();
        if (result != LOAD_DONE) {
            return result;
        }
    }
    // What the sections needed was read without knowing how it is encrypted, and nobody holds it any more.
    for (auto& [reference, entry] : state.xrefEntries) {
        entry.object = nullptr;
        entry.unreadable = false;
    }
    objectStreams_.clear();

    const int security = openSecurity();
    if (security != LOAD_DONE) {
        return security;
    }
    if (cursor_->failed()) {
        return LOAD_NO_PDF;
    }
    return readCatalog(document_) ? LOAD_DONE : LOAD_NO_CATALOG;
}

int PDFReader::openSecurity() {
    SourceState& state = document_.source;
    PDFEncrypt& security = document_.security;
    PDFObject* value = state.trailer->getValueOf("/Encrypt");
    state.encrypted = isPresent(value);

    // Never encrypted itself, and half of the key.
    PDFObject* identifiers = state.trailer->getValueOf("/ID");
    if (const auto* reference = objectAs<PDFIndirect>(identifiers)) {
        identifiers = loadIndirectObject(reference->getReference(), false);
    }
    std::array<std::string, 2> ids;
    if (const auto* array = objectAs<PDFObjectArray>(identifiers)) {
        for (std::size_t i = 0; i < std::min(ids.size(), array->elements.size()); ++i) {
            if (const auto* id = objectAs<PDFString>(array->elements[i].get())) {
                ids[i] = id->bytes();
            }
        }
        if (array->elements.size() == ids.size()) {
            state.fileId1 = ids[0];
            state.fileId2 = ids[1];
        }
    }

    if (!state.encrypted) {
        return LOAD_DONE;
    }
    if (const auto* reference = objectAs<PDFIndirect>(value)) {
        security.setValue(reference->getNumber(), reference->getGeneration());
        value = loadIndirectObject(reference->getReference(), false);
    }
    auto* const dictionary = objectAs<PDFDictionary>(value);
    if (!dictionary) {
        return LOAD_UNSUPPORTED_SECURITY;
    }
    state.isAmbiguous |= integerIn(dictionary->getValueOf("/V")) == 4 && !hasPlainFilters(*dictionary);
    security.initParams(ids[0]);
    security.setDictionary(dictionary);
    const SourceSecurity& found = security.source();
    const bool isOpen = found.handler == FILTER_PUBLIC_KEY ? found.hasMatchingKey : !found.fileKey.empty();
    return found.handler == FILTER_UNSUPPORTED  ? LOAD_UNSUPPORTED_SECURITY
           : isOpen                             ? LOAD_DONE
           : found.handler == FILTER_PUBLIC_KEY ? LOAD_NO_MATCHING_KEY
                                                : LOAD_WRONG_PASSWORD;
}

PDFObject* PDFReader::loadIndirectObject(const IndirectObj& reference, bool decrypt) {
    constexpr int longestChain = 100;
    PDFObject* object = loadEntry(reference, decrypt);
    for (int steps = 0; object && object->isA(OBJ_INDIRECT); ++steps) {
        object = steps < longestChain ? loadEntry(static_cast<PDFIndirect*>(object)->getReference(), decrypt)
                                      : nullptr;
    }
    return object;
}

PDFObject* PDFReader::loadEntry(const IndirectObj& reference, bool decrypt) {
    const auto found = document_.source.xrefEntries.find(reference);
    if (found == document_.source.xrefEntries.end() || !cursor_) {
        return nullptr;
    }
    XRefEntry& entry = found->second;
    // Object streams are decrypted as a whole, so that their objects know no difference.
    const bool asStored = !decrypt && document_.source.encrypted && entry.kind != XRefEntry::IN_OBJECT_STREAM;
    PDFSmartPtr<PDFObject>& slot = asStored ? entry.storedObject : entry.object;
    if (slot || entry.loading || entry.unreadable) {
        return slot.get();
    }
    const LoadingMark mark(entry);
    const CursorUse use(*cursor_, cursorUses_);
    if (entry.kind == XRefEntry::AT_OFFSET) {
        slot = readAtOffset(reference, entry, decrypt);
    } else if (entry.kind == XRefEntry::IN_OBJECT_STREAM) {
        slot = readFromObjectStream(reference.number, entry);
    }
    if (cursor_->failed()) {  // what is missing now may be there, and a save would drop it
        slot = nullptr;
        throw Failure(Failure::READING, "The document can't be read any more");
    }
    entry.unreadable = !slot;
    return slot.get();
}

void PDFReader::loadDoubtfulObjects() {
    SourceState& source = document_.source;
    std::vector<IndirectObj> candidates;
    std::map<unsigned, std::vector<ObjectStream::Row>> containers;
    std::vector<IndirectObj> unplaced;
    KeySearch search(source.nextObjectNumber);
    std::int64_t passed = 0;
    bool isAmbiguous = source.isAmbiguous;  // lengths of contents may be read, and nobody minds these
    for (const auto& [reference, entry] : source.xrefEntries) {
        if (entry.kind == XRefEntry::IN_OBJECT_STREAM) {
            containers[static_cast<unsigned>(entry.location)].push_back({entry.genOrIndex, reference.number});
        } else if (entry.kind == XRefEntry::AT_OFFSET && !entry.object && !entry.unreadable) {
            cursor_->seek(entry.location);
            const bool isThere =
                readInteger(*cursor_) && readInteger(*cursor_) && readToken(*cursor_) == "obj";
            const bool isDoubtful = isThere && (source.hasTwoGenerations || search.isDoubtful(*cursor_));
            passed += cursor_->position() - entry.location;
            checkPassed(passed);
            if (isDoubtful || (isThere && isContentDoubtful(search))) {
                candidates.push_back(reference);
            }
        }
    }
    UnpackingBudget passing(sourceLength_);  // what is dropped again has taken its time
    for (const auto& [number, rows] : containers) {
        const bool wasLoaded = objectStreams_.contains(number);
        const UnpackingBudget budget = source.unpacking;
        const ObjectStream* const stream = objectStream(number);
        const std::vector<unsigned> doubtful =
            stream ? stream->doubtfulNumbers(search, source.hasTwoGenerations) : std::vector<unsigned>();
        isAmbiguous = isAmbiguous || (stream && !stream->isFoundBy(rows));
        for (const unsigned inside : doubtful) {
            candidates.emplace_back(inside, 0);
        }
        for (const ObjectStream::Row& row : rows) {
            if (stream && !stream->hasIndex(row.index)) {
                unplaced.emplace_back(row.number, 0);  // some readers don't look elsewhere
            }
        }
        if (!wasLoaded && doubtful.empty()) {
            objectStreams_.erase(number);
            passing.take(budget.left() - source.unpacking.left());
            source.unpacking = budget;
        }
    }
    source.isAmbiguous = isAmbiguous || refersToOutdated(source.trailer->getValueOf("/Root"), source);
    for (const IndirectObj& reference : candidates) {
        const auto found = source.xrefEntries.find(reference);
        if (found == source.xrefEntries.end() || found->second.object) {
            continue;
        }
        const PDFSmartPtr<PDFObject> object(loadEntry(reference, true));
        source.isAmbiguous |= !source.isOutdated(reference) && refersToOutdated(object.get(), source);
        if (!hasChanges(object.get())) {
            found->second.object = nullptr;
        }
    }
    for (const IndirectObj& reference : unplaced) {
        if (PDFObject* const object = loadEntry(reference, true); object && source.settlesOddities) {
            object->setModified(true);
        }
    }
    source.isAmbiguous = source.isAmbiguous || hasPrivateContents(document_);
}

// Of a stream whose dictionary was just searched.
bool PDFReader::isContentDoubtful(const KeySearch& search) {
    const std::string next = readToken(*cursor_);
    if (next != "stream" || !skipLineEnd(*cursor_)) {
        return next != "stream" && next != "endobj";
    }
    const std::int64_t start = cursor_->position();
    if (search.filterPosition() > 0) {
        cursor_->seek(search.filterPosition());
        std::string token = readToken(*cursor_);
        const bool isList = token == "[";
        for (token = isList ? readToken(*cursor_) : token; isStandardFilter(token) && isList;) {
            token = readToken(*cursor_);
        }
        if (!(isList ? token == "]" : isStandardFilter(token))) {
            return true;
        }
    }
    cursor_->seek(search.lengthPosition());
    std::int64_t length = readInteger(*cursor_).value_or(0);
    const auto generation = readInteger(*cursor_);
    if (generation && readToken(*cursor_) == "R") {
        const IndirectObj reference(static_cast<unsigned>(length), static_cast<unsigned>(*generation));
        length = integerIn(loadIndirectObject(reference, true)).value_or(0);
    }
    cursor_->seek(start + std::clamp<std::int64_t>(length, 0, sourceLength_ - start));
    return search.lengthPosition() == 0 || !isContentEnd(*cursor_);
}

// Objects that lie in each other are there to keep us busy.
void PDFReader::checkPassed(std::int64_t bytes) const {
    if (bytes > 4 * sourceLength_ + 1'000'000) {
        throw Failure(Failure::READING, "The document's objects lie in each other");
    }
}

PDFSmartPtr<PDFObject> PDFReader::readAtOffset(const IndirectObj& reference, XRefEntry& entry, bool decrypt) {
    constexpr std::int64_t farthestKeyword = 256;
    const std::int64_t offset = entry.location;
    cursor_->seek(offset);
    const auto number = readInteger(*cursor_);
    entry.isMisplaced = number != reference.number;
    std::string token = number && readInteger(*cursor_) ? readToken(*cursor_) : "";
    while (!token.empty() && token != "obj" && cursor_->position() <= offset + farthestKeyword) {
        token = readToken(*cursor_);
    }
    SourceState& source = document_.source;
    auto object =
        token != "obj"
            ? nullptr
            : readFileObject(*cursor_, document_.owner, nullptr,
                             source.isOutdated(reference) ? nullptr : &source.isAmbiguous, Spelling::MEANT);
    source.isAmbiguous |= object && !source.isOutdated(reference) && isValueNext(*cursor_);
    passed_ += std::exchange(entry.isPaid, true) ? 0 : cursor_->position() - offset;
    checkPassed(passed_);
    auto* const dictionary = objectAs<PDFDictionary>(object.get());
    decrypt = decrypt && document_.source.encrypted &&
              !(dictionary && dictionary->isType(PDFName("/XRef")));  // these are never encrypted
    if (decrypt && document_.security.sourceMethod(reference) != ENCRYPT_NONE) {
        object = decryptStrings(object.get(), document_.security, reference);
    }
    const auto stream = dictionary ? readStreamBody(*dictionary, reference, decrypt) : nullptr;
    return stream ? stream : object;
}

// Other readers show the whole content, so a save must not lose what /Length leaves out. Where no keyword
// follows the content, it ends at one that is a few bytes away, else at the first one.
std::int64_t PDFReader::lengthOfContent(std::int64_t start, std::int64_t stated) {
    if (searched_ > 4 * sourceLength_) {  // contents overlap, to keep us busy
        return stated;
    }
    const PositionGuard guard(*cursor_);
    cursor_->seek(start + stated);
    const bool isClosed = isContentEnd(*cursor_);
    searched_ += cursor_->position() - start - stated;
    if (isClosed || isAt(*cursor_, "endobj")) {
        return stated;
    }
    constexpr std::int64_t near = 16;  // two such words are further apart
    std::int64_t end = -1;
    cursor_->seek(std::max(start, start + stated - near));
    if (cursor_->skipBehind(closing, start + stated + near)) {
        end = cursor_->position() - static_cast<std::int64_t>(closing.size());
    } else {
        cursor_->seek(start);
    }
    while (end < 0 && cursor_->skipBehind("end")) {
        end = isAt(*cursor_, "stream") || isAt(*cursor_, "obj") ? cursor_->position() - 3 : -1;
    }
    searched_ += cursor_->position() - start;
    if (end < 0) {
        return stated;
    }
    if (document_.source.settlesOddities) {
        document_.source.isAmbiguous |= !isOnlyEnd(start, end);
    }
    const auto isBefore = [&](char lineEnd) {
        cursor_->seek(end - 1);
        return end > start && cursor_->peek() == lineEnd;
    };
    end -= isBefore('\n') ? 1 : 0;
    end -= isBefore('\r') ? 1 : 0;
    return end - start;
}

// Whether the first word of this kind is at the end of the content, and nothing of the content behind it.
bool PDFReader::isOnlyEnd(std::int64_t start, std::int64_t end) {
    cursor_->seek(start);
    while (cursor_->skipBehind("end") && !isAt(*cursor_, "stream") && !isAt(*cursor_, "obj")) {
    }
    if (cursor_->position() != end + 3) {
        return false;
    }
    const auto isNext = [this](std::string_view word) { return isAt(*cursor_, word); };
    cursor_->seek(cursor_->position() + (isNext("stream") ? 6 : 3));
    cursor_->skipWhite();
    return isNext("endobj") || isNext("xref") || isNext("trailer") || isNext("startxref") ||
           (readInteger(*cursor_) && readInteger(*cursor_) && readToken(*cursor_) == "obj");
}

// Null when no content follows the dictionary.
PDFSmartPtr<PDFObject> PDFReader::readStreamBody(PDFDictionary& dictionary, const IndirectObj& reference,
                                                 bool decrypt) {
    if (readToken(*cursor_) != "stream" || !skipLineEnd(*cursor_)) {
        return nullptr;
    }
    const std::int64_t start = cursor_->position();
    const std::int64_t stated = std::clamp<std::int64_t>(
        integerIn(dictionary.getParsedValueOf(document_.owner, "/Length")).value_or(0), 0,
        sourceLength_ - start);
    const std::int64_t length = lengthOfContent(start, stated);
    SourceState& source = document_.source;
    const Unpacking unpacking = source.settlesOddities ? unpackingOf(dictionary, source) : Unpacking::PLAIN;
    source.isAmbiguous |= unpacking == Unpacking::DIFFERENT;
    if (unpacking == Unpacking::PRIVATE) {
        source.privateContents.insert(reference.number);
    }
    if (source.settlesOddities && !isFileStructure(&dictionary)) {
        cursor_->seek(start + length);
        const bool isOpen = !isContentEnd(*cursor_);
        dictionary.setModified(dictionary.isModified() || isOpen);
        // Compressed data say where they end.
        source.isUnsettled |= isOpen && !dictionary.getValueOf("/Filter");
    }
    const auto stream = makeObject<PDFStream>(&dictionary, contents_->contentAt(start, length));
    if (length > 0 && decrypt && document_.security.sourceMethod(reference, &dictionary) != ENCRYPT_NONE) {
        const auto stored = stream->bytes();
        const auto plain = document_.security.decrypt(
            reference, {reinterpret_cast<const char*>(stored.data()), stored.size()}, &dictionary);
        if (!plain) {
            throw Failure(Failure::SECURITY, "AES decrypt wrong!");
        }
        stream->storeContent(std::vector<std::uint8_t>(plain->begin(), plain->end()));
        dictionary.store("/Length", makeObject<PDFNumeric>(static_cast<long>(plain->size())).get());
    }
    return stream;
}

const ObjectStream* PDFReader::objectStream(unsigned number) {
    auto known = objectStreams_.find(number);
    if (known == objectStreams_.end()) {
        const auto* stream = objectAs<PDFStream>(loadIndirectObject({number, 0}, true));
        // Loading may have come round to this stream and its objects.
        known =
            objectStreams_
                .emplace(number, stream ? ObjectStream::read(*stream, document_.source.unpacking) : nullptr)
                .first;
    }
    return known->second.get();
}

PDFSmartPtr<PDFObject> PDFReader::readFromObjectStream(unsigned number, XRefEntry& entry) {
    const ObjectStream* const stream = objectStream(static_cast<unsigned>(entry.location));
    if (!stream) {
        return nullptr;
    }
    // A save may drop the object and read it again.
    auto object =
        stream->object(entry.genOrIndex, number, document_.owner,
                       entry.isPaid ? nullptr : &document_.source.unpacking, &document_.source.isAmbiguous);
    entry.isPaid = true;
    return object;
}

}  // namespace PDF_Base
