// Loading: find the header, read the cross references, open the document's security, read the catalog. Later
// each object is read at its offset or taken out of its object stream, decrypted, and kept in its entry.

#include "pdfbase/io/reader.h"

#include <algorithm>
#include <array>
#include <fstream>
#include <set>
#include <sstream>

#include "pdfbase/document/documentState.h"
#include "pdfbase/io/crossReferenceReader.h"
#include "pdfbase/io/fileRange.h"
#include "pdfbase/io/objectParser.h"
#include "pdfbase/io/objectStream.h"
#include "pdfbase/io/referenceSearch.h"
#include "pdfbase/io/sourceContents.h"
#include "pdfbase/io/structureReader.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/syntax/characterClass.h"
#include "platform/inflater.h"

namespace PDF_Base {

namespace {

bool isAt(ByteCursor& cursor, std::string_view word) {
    const PositionGuard guard(cursor);
    return cursor.skipBehind(word, cursor.position() + static_cast<std::int64_t>(word.size()));
}

constexpr std::string_view closing = "endstream";

bool isContentEnd(ByteCursor& cursor) {
    cursor.skipWhite();
    return isAt(cursor, closing);
}

struct Header {
    std::int64_t offset;
    std::string version;  // "%PDF-1.4"; empty for a version that we don't know
};

// Whether the header names a later version than 1.7, such as "%PDF-2.0".
bool isLaterVersion(std::string_view header) {
    return header.size() == 8 && header > "%PDF-1.7" && isDecimalDigit(header[5]) && header[6] == '.' &&
           isDecimalDigit(header[7]);
}

// Looks for the header in the first lines. Lines end at line feeds only; after a line that is too long, the
// search ends.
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

// Decrypts a string, or the strings in an array or dictionary. Returns a new object for a decrypted string,
// and otherwise `value` itself.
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

// Searches for references in an object stream that ObjectStream::read() refuses, because its data is damaged
// or very large, or because its dictionary is odd. Some viewers still read objects from such a stream. Of its
// filters, only Flate is undone. `left` tells how many bytes may still be unpacked.
void searchOddStream(const PDFStream& stream, std::vector<bool>& numbers, std::int64_t& left) {
    using quillmark::Inflater;
    std::ostringstream stored;
    stream.copyContentTo(stored);
    const std::string_view bytes = stored.view();
    ReferenceSearch(numbers).take(bytes);
    Inflater inflater(Inflater::Format::ZLIB, static_cast<std::uint64_t>(left));
    inflater.give({reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()});
    ReferenceSearch search(numbers);
    for (auto piece = inflater.next(); !piece.empty(); piece = inflater.next()) {
        search.take({reinterpret_cast<const char*>(piece.data()), piece.size()});
        left -= static_cast<std::int64_t>(piece.size());
    }
}

// Marks an entry as being loaded as long as this object exists.
class LoadingMark {
public:
    explicit LoadingMark(XRefEntry& entry) : entry_(entry) { entry_.loading = true; }
    ~LoadingMark() { entry_.loading = false; }
    LoadingMark(const LoadingMark&) = delete;
    LoadingMark& operator=(const LoadingMark&) = delete;

private:
    XRefEntry& entry_;
};

// Exists while an object is read with the shared cursor. In the middle of an object, another object may be
// needed, such as its /Length. When the other object was read, the cursor goes back to the first object. When
// the first object was read, the cursor stays where it is, because the next object is often close by.
class CursorUse {
public:
    CursorUse(ByteCursor& cursor, int& uses) : cursor_(cursor), uses_(uses), position_(cursor.position()) {
        constexpr int deepest = 32;  // each object that is being read takes a part of the stack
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

// Other programs look for the header only in the first 1,024 bytes.
bool canPrecedeHeader(const std::string& bytes) {
    constexpr std::string_view version = "%PDF-1.4";
    const std::string file = bytes + std::string(version) + '\n';
    ByteCursor cursor{std::string_view(file)};
    const auto header = findHeader(cursor, false);
    return file.size() <= 1024 && header && header->version == version &&
           header->offset == static_cast<std::int64_t>(bytes.size());
}

PDFReader::PDFReader(std::istream& source, PDFDocImpl& document)
    : ownedSource_(std::make_unique<std::istream>(source.rdbuf())),
      source_(ownedSource_.get()),
      document_(document) {
    source_->setstate(source.rdstate());
}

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
    reading_ = ReadingBudget(sourceLength_);
    searching_ = ReadingBudget(sourceLength_);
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
    // Objects that the cross references needed were read before the encryption was known, so they aren't
    // decrypted. They are dropped here, and read again when somebody needs them.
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

    // The identifiers are never encrypted, and the key depends on the first one.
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
    // Object streams are decrypted as a whole, so their objects have no encrypted form of their own.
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
    if (cursor_->failed()) {  // null would mean that there is no object, and a save would lose it
        slot = nullptr;
        throw Failure(Failure::READING, "The document can't be read any more");
    }
    entry.unreadable = !slot;
    return slot.get();
}

// Reads whatever object stands at the entry's place, without the content of a stream. The cursor then stands
// behind the value.
PDFSmartPtr<PDFObject> PDFReader::readValue(const IndirectObj& reference, XRefEntry& entry) {
    constexpr std::int64_t farthestKeyword = 256;
    const std::int64_t offset = entry.location;
    cursor_->seek(offset);
    const auto number = readInteger(*cursor_);
    entry.isMisplaced = number != reference.number;
    std::string token = number && readInteger(*cursor_) ? readToken(*cursor_) : "";
    while (!token.empty() && token != "obj" && cursor_->position() <= offset + farthestKeyword) {
        token = readToken(*cursor_);
    }
    auto object = token == "obj" ? readFileObject(*cursor_, document_.owner) : nullptr;
    reading_.take(std::exchange(entry.isPaid, true) ? 0 : cursor_->position() - offset);
    return object;
}

PDFSmartPtr<PDFObject> PDFReader::readAtOffset(const IndirectObj& reference, XRefEntry& entry, bool decrypt) {
    auto object = readValue(reference, entry);
    auto* const dictionary = objectAs<PDFDictionary>(object.get());
    decrypt = decrypt && document_.source.encrypted &&
              !(dictionary && dictionary->isType(PDFName("/XRef")));  // cross references are never encrypted
    if (decrypt && document_.security.sourceMethod(reference) != ENCRYPT_NONE) {
        object = decryptStrings(object.get(), document_.security, reference);
    }
    const auto stream = dictionary ? readStreamBody(*dictionary, reference, decrypt) : nullptr;
    return stream ? stream : object;
}

// Returns the real length of a stream's content. Other programs show the whole content even if /Length is too
// small, so a save must not lose a part of it. The stated length is right when "endstream" or "endobj"
// follows. Otherwise the content ends at an "endstream" that is only a few bytes before or behind the stated
// end. If there is none, the content ends at the first "endstream" or "endobj" behind its start. If there is
// none either, the stated length counts.
std::int64_t PDFReader::findLength(std::int64_t start, std::int64_t stated) {
    cursor_->seek(start + stated);
    const bool isClosed = isContentEnd(*cursor_);
    searching_.take(cursor_->position() - start - stated);
    if (isClosed || isAt(*cursor_, "endobj")) {
        return stated;
    }
    constexpr std::int64_t near = 16;  // the ends of two streams are further apart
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
    searching_.take(cursor_->position() - start);
    if (end < 0) {
        return stated;
    }
    const auto isBefore = [&](char lineEnd) {
        cursor_->seek(end - 1);
        return end > start && cursor_->peek() == lineEnd;
    };
    end -= isBefore('\n') ? 1 : 0;
    end -= isBefore('\r') ? 1 : 0;
    return end - start;
}

// Returns the same as findLength(). In most files "endstream" follows at once. Otherwise the end is searched
// only once, however often the object is read.
std::int64_t PDFReader::lengthOfContent(std::int64_t start, std::int64_t stated) {
    const PositionGuard guard(*cursor_);
    cursor_->seek(start + stated);
    cursor_->skip('\r');
    cursor_->skip('\n');
    if (isAt(*cursor_, closing)) {
        return stated;
    }
    const std::pair place(start, stated);
    const auto known = lengths_.find(place);
    return known != lengths_.end() ? known->second
                                   : lengths_.emplace(place, findLength(start, stated)).first->second;
}

// Finds the content of a stream. The cursor must stand behind the dictionary. No value means that no content
// follows.
std::optional<PDFReader::Content> PDFReader::findContent(PDFDictionary& dictionary) {
    if (readToken(*cursor_) != "stream" || !skipLineEnd(*cursor_)) {
        return std::nullopt;
    }
    const std::int64_t start = cursor_->position();
    const std::int64_t stated = std::clamp<std::int64_t>(statedLength(dictionary), 0, sourceLength_ - start);
    return Content{start, stated, lengthOfContent(start, stated)};
}

std::int64_t PDFReader::statedLength(PDFDictionary& dictionary) {
    try {
        return integerIn(entry(&dictionary, "/Length", document_.owner)).value_or(0);
    } catch (const Failure& failure) {
        if (failure.kind() != Failure::SECURITY) {
            throw;
        }
        return 0;  // the length stands in an object stream that can't be decrypted
    }
}

std::int64_t PDFReader::endOfObject(const IndirectObj& reference, std::int64_t position, bool& isFixed) {
    XRefEntry entry{.kind = XRefEntry::AT_OFFSET, .location = position};
    const CursorUse use(*cursor_, cursorUses_);
    const auto object = readValue(reference, entry);
    const std::int64_t end = cursor_->position();
    auto* const dictionary = objectAs<PDFDictionary>(object.get());
    const auto content = dictionary ? findContent(*dictionary) : std::nullopt;
    if (cursor_->failed()) {
        throw Failure(Failure::READING, "The document can't be read any more");
    }
    isFixed = !content && cursor_->position() < sourceLength_;
    return content ? content->start + std::max(content->stated, content->length) : end;
}

std::vector<bool> PDFReader::referredNumbers() {
    std::vector<bool> numbers;
    ReferenceSearch search(numbers);
    std::int64_t reached = 0;
    const auto searchUpTo = [&](std::int64_t end) {
        const bool isRead = readRange(*source_, reached, end - reached, [&search](std::string_view block) {
            search.take(block);
            return true;
        });
        if (!isRead) {
            throw Failure(Failure::READING, "The document can't be read any more");
        }
    };
    for (const Content& content : largeContents()) {
        searchUpTo(content.start);
        reached = content.start + content.length;
    }
    searchUpTo(sourceLength_);
    searchObjectStreams(numbers);
    return numbers;
}

// The contents of streams that are so large that passing over them saves time. No object begins in them.
std::vector<PDFReader::Content> PDFReader::largeContents() {
    constexpr std::int64_t large = 64 * 1024;
    std::vector<std::pair<std::int64_t, IndirectObj>> places;
    for (const auto& [reference, entry] : document_.source.xrefEntries) {
        if (entry.kind == XRefEntry::AT_OFFSET) {
            places.emplace_back(entry.location, reference);
        }
    }
    places.emplace_back(sourceLength_, IndirectObj());
    std::sort(places.begin(), places.end());
    std::vector<Content> contents;
    for (std::size_t i = 0; i + 1 < places.size(); ++i) {
        const auto [start, reference] = places[i];
        const std::int64_t next = places[i + 1].first;
        if (next - start < large) {
            continue;
        }
        XRefEntry entry{.kind = XRefEntry::AT_OFFSET, .location = start};
        const CursorUse use(*cursor_, cursorUses_);
        const auto object = readValue(reference, entry);
        auto* const dictionary = objectAs<PDFDictionary>(object.get());
        const auto content = dictionary ? findContent(*dictionary) : std::nullopt;
        if (content && content->start + content->length <= next) {
            contents.push_back(*content);
        }
    }
    return contents;
}

void PDFReader::searchObjectStreams(std::vector<bool>& numbers) {
    const XRefEntries& entries = document_.source.xrefEntries;
    std::set<unsigned> containers;
    for (const auto& [reference, entry] : entries) {
        if (entry.kind == XRefEntry::IN_OBJECT_STREAM) {
            containers.insert(static_cast<unsigned>(entry.location));
        }
    }
    // Nothing is kept of what is unpacked here, so the budget of the document doesn't count it.
    UnpackingBudget budget(sourceLength_);
    // Flate data unpacks to less than 1,100 times its size. So this limit is only reached when streams share
    // their bytes.
    std::int64_t left = 1100 * sourceLength_;
    ReadingBudget searching(sourceLength_);
    std::set<std::int64_t> searched;
    for (const unsigned container : containers) {
        const auto found = entries.find({container, 0});
        if (found == entries.end() || found->second.kind != XRefEntry::AT_OFFSET) {
            continue;
        }
        // Many numbers may lead to the same stream. Its data depend on the number only when they are
        // encrypted.
        const std::int64_t location = found->second.location;
        if (!document_.source.encrypted && !searched.insert(location).second) {
            continue;
        }
        XRefEntry entry{.kind = XRefEntry::AT_OFFSET, .location = location};
        const CursorUse use(*cursor_, cursorUses_);
        PDFSmartPtr<PDFStream> stored;  // tells the length before anything is copied or decrypted
        try {
            stored = readAtOffset(found->first, entry, false).get();
        } catch (const Failure&) {
            continue;
        }
        searching.take(stored ? stored->getLength() : 0);
        PDFSmartPtr<PDFStream> stream;
        std::unique_ptr<ObjectStream> unpacked;
        try {
            stream = readAtOffset(found->first, entry, true).get();
            unpacked = stream ? ObjectStream::read(*stream, budget) : nullptr;
        } catch (const Failure&) {
            // The stream can't be decrypted, or is very large.
        }
        if (unpacked) {
            ReferenceSearch(numbers).take(unpacked->text());
        } else if (stream) {
            searchOddStream(*stream, numbers, left);
        }
    }
}

// Returns the stream to which the dictionary belongs, or null when no content follows the dictionary.
PDFSmartPtr<PDFObject> PDFReader::readStreamBody(PDFDictionary& dictionary, const IndirectObj& reference,
                                                 bool decrypt) {
    const auto content = findContent(dictionary);
    if (!content) {
        return nullptr;
    }
    const auto stream =
        makeObject<PDFStream>(&dictionary, contents_->contentAt(content->start, content->length));
    if (content->length > 0 && decrypt &&
        document_.security.sourceMethod(reference, &dictionary) != ENCRYPT_NONE) {
        const auto stored = stream->bytes();
        const std::string_view bytes(reinterpret_cast<const char*>(stored.data()), stored.size());
        // Some programs write plain metadata, although the document says that the metadata are encrypted.
        const bool isMetadata = nameIn(dictionary, "/Type") == "/Metadata";
        const auto plain = isMetadata && bytes.starts_with("<?xpacket")
                               ? std::nullopt
                               : document_.security.decrypt(reference, bytes, &dictionary);
        if (plain) {
            stream->storeContent(std::vector<std::uint8_t>(plain->begin(), plain->end()));
            dictionary.store("/Length", makeObject<PDFNumeric>(static_cast<long>(plain->size())).get());
        } else if (!isMetadata) {
            throw Failure(Failure::SECURITY, "AES decrypt wrong!");
        }
    }
    return stream;
}

PDFSmartPtr<PDFObject> PDFReader::readFromObjectStream(unsigned number, XRefEntry& entry) {
    UnpackingBudget& budget = document_.source.unpacking;
    const auto container = static_cast<unsigned>(entry.location);
    auto known = objectStreams_.find(container);
    if (known == objectStreams_.end()) {
        const auto* stream = objectAs<PDFStream>(loadIndirectObject({container, 0}, true));
        // While the stream was loaded, one of the objects in it may have been needed. Then objectStreams_ has
        // the stream already, and emplace() changes nothing.
        known =
            objectStreams_.emplace(container, stream ? ObjectStream::read(*stream, budget) : nullptr).first;
    }
    if (!known->second) {
        return nullptr;
    }
    // The budget counts an object only once, because a save may drop it and read it again.
    auto object =
        known->second->object(entry.genOrIndex, number, document_.owner, entry.isPaid ? nullptr : &budget);
    entry.isPaid = true;
    return object;
}

}  // namespace PDF_Base
