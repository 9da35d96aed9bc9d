#include "pdfbase/signature/rebuiltReferences.h"

#include <algorithm>
#include <iterator>
#include <limits>
#include <map>
#include <optional>
#include <set>
#include <utility>

#include "pdfbase/document/documentState.h"
#include "pdfbase/io/crossReferenceRepair.h"
#include "pdfbase/io/objectParser.h"
#include "pdfbase/io/reader.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/signature/signatureHole.h"
#include "pdfbase/syntax/characterClass.h"
#include "pdfbase/syntax/tokens.h"

namespace PDF_Base {

namespace {

struct StatedPlace {
    std::int64_t location;
    IndirectObj reference;
};

std::vector<StatedPlace> statedPlaces(const XRefEntries& entries) {
    std::vector<StatedPlace> places;
    for (const auto& [reference, entry] : entries) {
        if (entry.kind == XRefEntry::AT_OFFSET) {
            places.push_back({entry.location, reference});
        }
    }
    sortPlaces(places, &StatedPlace::location);
    return places;
}

struct Comparison {
    bool isExact = true;    // every reference leads to its object
    bool isMisled = false;  // one leads to another generation, although its own is there
    std::vector<const FoundObject*> used;
    std::vector<const FoundObject*> others;  // but for sections of references, which nobody shows
};

Comparison compare(const SourceState& source, std::istream& file, const std::vector<FoundObject>& objects) {
    constexpr std::int64_t mostBlanks = 16;  // in front of an object, which nobody minds
    const std::vector<StatedPlace> places = statedPlaces(source.xrefEntries);
    std::set<std::int64_t> sections;
    for (const DeletedObject& section : source.deletedObjects) {
        sections.insert(section.location);
    }
    ByteCursor cursor(file);
    Comparison result;
    std::set<IndirectObj> missed;
    auto place = places.begin();
    for (const FoundObject& object : objects) {
        if (object.head < 0) {
            continue;
        }
        bool isUsed = false;
        for (; place != places.end() && place->location <= object.head; ++place) {
            bool isThere = place->location == object.head;
            if (!isThere && object.head - place->location <= mostBlanks) {
                cursor.seek(place->location);
                cursor.skipWhite();
                isThere = cursor.position() == object.head;
            }
            const bool isMeant = place->reference == IndirectObj(object.number, object.generation);
            isUsed = isUsed || isThere;
            if (isThere && !isMeant && place->reference.number == object.number) {
                missed.insert(place->reference);
            }
            result.isExact = result.isExact && isThere && isMeant;
        }
        if (isUsed) {
            result.used.push_back(&object);
        } else if (!sections.contains(object.head)) {
            result.others.push_back(&object);
        }
    }
    result.isExact = result.isExact && place == places.end();
    result.isMisled = !missed.empty() && std::ranges::any_of(objects, [&missed](const FoundObject& object) {
        return missed.contains(IndirectObj(object.number, object.generation));
    });
    return result;
}

// Of the others, those that stand behind the object in use with the same number.
std::vector<const FoundObject*> laterObjects(const Comparison& found, const XRefEntries& entries) {
    std::map<unsigned, std::int64_t> places;  // of the objects in use
    for (const FoundObject* const object : found.others) {
        const auto entry = entries.lower_bound(IndirectObj(object->number, 0));
        const bool isPacked = entry != entries.end() && entry->first.number == object->number &&
                              entry->second.kind == XRefEntry::IN_OBJECT_STREAM;
        const auto container =
            isPacked ? entries.find(IndirectObj(static_cast<unsigned>(entry->second.location), 0))
                     : entries.end();
        // Where the references miss their object, some take the first of its number.
        const bool isStated = entry != entries.end() && entry->first.number == object->number &&
                              entry->second.kind == XRefEntry::AT_OFFSET;
        places.emplace(object->number, container != entries.end() ? container->second.location
                                       : isStated                 ? object->head
                                                                  : -1);
    }
    for (const FoundObject* const object : found.used) {
        if (const auto place = places.find(object->number); place != places.end()) {
            place->second = object->head;
        }
    }
    std::vector<const FoundObject*> later;
    std::ranges::copy_if(found.others, std::back_inserter(later), [&places](const FoundObject* object) {
        const std::int64_t used = places[object->number];
        return used >= 0 && used < object->head;
    });
    return later;
}

// Whether all of them are parts of contents, such as those of an attached document that isn't compressed.
bool areInStreams(const std::vector<const FoundObject*>& later, const Comparison& found,
                  PDFDocument& document, std::istream& file, const std::vector<FoundObject>& objects) {
    std::vector<std::int64_t> containers;
    for (const FoundObject* const object : later) {
        const auto next = std::ranges::upper_bound(found.used, object->head, {}, &FoundObject::head);
        containers.push_back(next == found.used.begin() ? 0 : (*std::prev(next))->start);
    }
    const std::vector<std::int64_t> ends = endsOfObjects(document, file, objects, containers);
    return std::ranges::equal(later, ends,
                              [](const FoundObject* object, std::int64_t end) { return object->head < end; });
}

const XRefEntry* entryOf(unsigned number, const XRefEntries& entries) {
    const auto entry = entries.lower_bound(IndirectObj(number, 0));
    return entry != entries.end() && entry->first.number == number ? &entry->second : nullptr;
}

void addReferences(PDFObject* value, std::vector<IndirectObj>& references, bool alsoLength = false) {
    if (const auto* const reference = objectAs<PDFIndirect>(value)) {
        references.push_back(reference->getReference());
    } else if (const auto* const list = objectAs<PDFObjectArray>(value)) {
        for (const auto& element : list->elements) {
            addReferences(element.get(), references);
        }
    } else {
        const auto* const stream = objectAs<PDFStream>(value);
        const auto* const dictionary = stream ? stream->getParam() : objectAs<PDFDictionary>(value);
        for (const auto& [key, part] : dictionary ? dictionary->entries() : PDFDictionary::Entries()) {
            if (alsoLength || key != "/Length") {  // nobody sees that
                addReferences(part.get(), references);
            }
        }
    }
}

// Nothing that is only looked at stays in memory, or counts as a reason not to sign.
void addReferencesOf(PDFDocImpl& document, const IndirectObj& reference, XRefEntry& entry,
                     std::vector<IndirectObj>& references) {
    const bool wasLoaded{entry.object}, wasAmbiguous = document.source.isAmbiguous;
    document.parseIndirectObj(reference);
    addReferences(entry.object.get(), references);
    if (!wasLoaded) {
        entry.object = nullptr;
    }
    document.source.isAmbiguous = wasAmbiguous;
}

// Numbers that the trailer and objects in use refer to, and the cross references don't know. Some readers
// then search, too. `isThorough`: also those that they call free, and those in packed objects.
std::set<unsigned> lostNumbers(PDFDocImpl& document, std::istream& file,
                               const std::vector<const FoundObject*>& used, bool isThorough = false) {
    constexpr unsigned unknown = std::numeric_limits<unsigned>::max();
    XRefEntries& entries = document.source.xrefEntries;
    std::set<unsigned> lost;
    std::vector<IndirectObj> references;
    const auto lookUp = [&] {
        for (const IndirectObj& reference : std::exchange(references, {})) {
            const XRefEntry* const entry = entryOf(reference.number, entries);
            if (!entry || (entry->kind == XRefEntry::FREE ? isThorough : !entries.contains(reference))) {
                lost.insert(reference.number);
            }
        }
    };
    for (const auto& [name, value] : document.source.trailer->entries()) {
        addReferences(objectAs<PDFIndirect>(value.get()), references);
    }
    lookUp();
    std::int64_t budget = 2 * lengthOf(file);  // comments may cover many objects
    ByteCursor cursor(file);
    for (const FoundObject* const object : used) {
        cursor.seek(object->start);
        bool isAmbiguous = false;
        addReferences(readFileObject(cursor, nullptr, nullptr, &isAmbiguous).get(), references, true);
        lookUp();
        budget -= cursor.position() - object->start;
        if (isAmbiguous || budget < 0) {
            lost.insert(unknown);
        }
        if (budget < 0) {
            break;
        }
    }
    for (auto& [reference, entry] : entries) {
        if (isThorough && entry.kind == XRefEntry::IN_OBJECT_STREAM) {
            addReferencesOf(document, reference, entry, references);
            lookUp();
        }
    }
    return lost;
}

// Some of those who search prefer what object streams hold, however old it is.
bool hasOlderPackedObjects(const XRefEntries& entries, std::istream& file) {
    return std::ranges::any_of(packedObjectsIn(file), [&entries](const auto& packed) {
        const auto entry = entries.lower_bound(IndirectObj(packed.first, 0));
        return entry != entries.end() && entry->first.number == packed.first &&
               entry->second.kind == XRefEntry::AT_OFFSET;
    });
}

// Objects in the file that some readers know and others don't: the references call them free, or don't name
// them, or do so only beside a table that calls them free.
std::set<unsigned> doubtfulNumbers(const std::vector<FoundObject>& objects, const XRefEntries& entries) {
    std::set<unsigned> numbers;
    for (const FoundObject& object : objects) {
        const XRefEntry* const entry = entryOf(object.number, entries);
        if (object.head >= 0 && (!entry || entry->kind == XRefEntry::FREE)) {
            numbers.insert(object.number);
        }
    }
    for (const auto& [reference, entry] : entries) {
        if (entry.isFreeInTable) {
            numbers.insert(reference.number);
        }
    }
    return numbers;
}

}  // namespace

ReferenceReading readingOfReferences(PDFDocument& document, std::istream& file,
                                     const std::vector<FoundObject>& objects) {
    const SourceState& source = document.getDocImpl()->source;
    const Comparison found = compare(source, file, objects);
    const std::vector<const FoundObject*> later = laterObjects(found, source.xrefEntries);
    std::vector<const FoundObject*> deleted;
    std::ranges::copy_if(found.others, std::back_inserter(deleted), [&source](const FoundObject* object) {
        return !entryOf(object->number, source.xrefEntries);
    });
    const std::set<unsigned> lost = later.empty() && deleted.empty()
                                        ? std::set<unsigned>()
                                        : lostNumbers(*document.getDocImpl(), file, found.used);
    const bool isPlain = found.isExact && !source.hasOddSections;
    // There are more reasons to search than anybody knows, and a document written anew would have lost what
    // the signer saw.
    if (found.isMisled || !areInStreams(later, found, document, file, objects) ||
        (!isPlain && (!later.empty() || hasOlderPackedObjects(source.xrefEntries, file)))) {
        return ReferenceReading::DIFFERENT;
    }
    const bool comesBack = std::ranges::any_of(
        deleted, [&lost](const FoundObject* object) { return lost.contains(object->number); });
    return isPlain && !comesBack && (later.empty() || lost.empty()) ? ReferenceReading::PLAIN
                                                                    : ReferenceReading::ODD;
}

bool hasLostReferences(PDFDocument& document, std::istream& file, const std::vector<FoundObject>& objects) {
    const SourceState& source = document.getDocImpl()->source;
    return !lostNumbers(*document.getDocImpl(), file, compare(source, file, objects).used, true).empty();
}

ReferenceReading readingOfReferences(PDFDocument& document, std::istream& file) {
    const FoundParts& found = partsOf(document, file);
    const SourceState& source = document.getDocImpl()->source;
    // Some also search where the catalog doesn't say what it is.
    PDFDictionary* const catalog = document.getCatalog();
    const bool isSearched = source.hasOddSections || (catalog && !catalog->isType(PDFName("/Catalog")));
    if (!found.isComplete || (isSearched && hasSeveralCatalogs(file))) {
        return ReferenceReading::DIFFERENT;
    }
    return std::max(source.hasHiddenUpdate ? ReferenceReading::ODD : ReferenceReading::PLAIN,
                    readingOfReferences(document, file, found.objects));
}

bool haveDoubtfulParts(PDFDocument& document, std::istream& file) {
    SourceState& source = document.getDocImpl()->source;
    PDFDictionary* const catalog = document.getCatalog();
    const std::set<unsigned> doubtful = doubtfulNumbers(partsOf(document, file).objects, source.xrefEntries);
    if (doubtful.empty() || !catalog) {
        return false;
    }
    std::vector<IndirectObj> next;
    addReferences(catalog->getValueOf("/Pages"), next);
    std::set<IndirectObj> seen;
    bool isFound = false;
    while (!next.empty() && !isFound) {
        const IndirectObj reference = next.back();
        next.pop_back();
        isFound = doubtful.contains(reference.number);
        const auto entry = source.xrefEntries.find(reference);
        if (seen.insert(reference).second && entry != source.xrefEntries.end()) {
            addReferencesOf(*document.getDocImpl(), reference, entry->second, next);
        }
    }
    return isFound;
}

bool hasObjectsTwice(PDFDocument& document, std::istream& file) {
    std::set<unsigned> numbers;
    return std::ranges::any_of(partsOf(document, file).objects, [&numbers](const FoundObject& object) {
        return object.head >= 0 && !numbers.insert(object.number).second;
    });
}

bool isFoundAlike(PDFDocument& document, std::istream& file) {
    const FoundParts& found = partsOf(document, file);
    std::map<unsigned, std::int64_t> places;
    for (const FoundObject& object : found.objects) {
        if (object.head >= 0) {
            places[object.number] = object.head;
        }
    }
    return found.isComplete && !hasSeveralCatalogs(file) &&
           std::ranges::all_of(document.getDocImpl()->source.xrefEntries, [&places](const auto& row) {
               const auto& [reference, entry] = row;
               const auto place = places.find(reference.number);
               return entry.kind != XRefEntry::AT_OFFSET || place == places.end() ||
                      place->second == entry.location;
           });
}

bool hasTwoSections(PDFDocument& document, std::istream& file) {
    const SourceState& source = document.getDocImpl()->source;
    const std::int64_t header = source.reader->headerOffset();
    const auto partAt = [&file](std::int64_t position) {
        ByteCursor cursor(file, position);
        cursor.skipWhite();
        const std::int64_t start = cursor.position();
        const std::string word = readToken(cursor);
        const bool isThere = word == "xref" || (isDecimalDigit(word.empty() ? ' ' : word[0]) &&
                                                readInteger(cursor) && readToken(cursor) == "obj");
        return isThere ? start : -1;
    };
    const auto isTwice = [&](std::int64_t stated) {
        const std::int64_t first = partAt(stated), second = partAt(stated + header);
        return first >= 0 && second >= 0 && first != second;
    };
    const auto isObjectTwice = [&](const auto& row) {
        const auto& [reference, entry] = row;
        const std::int64_t other = entry.kind == XRefEntry::AT_OFFSET && isTwice(entry.location - header)
                                       ? partAt(entry.location - header)
                                       : -1;
        ByteCursor cursor(file, std::max<std::int64_t>(other, 0));
        return other >= 0 && readInteger(cursor) == reference.number;
    };
    std::int64_t read = 0;
    if (isTwice(source.startXref) || (header > 0 && std::ranges::any_of(source.xrefEntries, isObjectTwice)) ||
        beginsInFront(file, readFirstObject(file, header), lengthOf(file), source.startXref, read)) {
        return true;
    }
    constexpr std::int64_t searched = 2048;
    std::string end;
    ByteCursor cursor(file, std::max<std::int64_t>(lengthOf(file) - searched, 0));
    cursor.appendUntil(end, [](char) { return false; });
    const std::size_t mark = end.rfind("%%EOF");
    return mark != std::string::npos && end.find("startxref", mark) != std::string::npos;
}

FirstObject readFirstObject(std::istream& file, std::int64_t header) {
    constexpr std::int64_t farthest = 1024;
    constexpr std::string_view closing = "endobj";
    FirstObject first;
    first.header = header;
    ByteCursor cursor(file, header);
    bool isOpen = false;  // the object has no end that all can see
    if (readInteger(cursor) && readInteger(cursor) && readToken(cursor) == "obj") {
        readFileObject(cursor, nullptr, nullptr, &isOpen);
    }
    cursor.seek(header);
    std::string token = readToken(cursor);
    for (; !token.empty() && (isOpen || (token != closing && token != "stream")); token = readToken(cursor)) {
        if (token.front() == '(') {
            skipText(cursor);
        } else if (isReadAs(token, "/L")) {
            cursor.skipWhite();
            cursor.skip('+');
            first.lengths.insert(readInteger(cursor).value_or(-1));
        }
    }
    if (token == closing && !first.lengths.empty()) {
        skipSpace(cursor);
        const std::int64_t behind = cursor.position();
        cursor.seek(header);
        cursor.skipBehind(closing, header + farthest);  // some look for the word alone, wherever it stands
        skipSpace(cursor);
        first.behind = cursor.position() == behind ? behind : -1;
    }
    return first;
}

bool beginsInFront(std::istream& file, const FirstObject& first, std::int64_t end, std::int64_t section,
                   std::int64_t& read) {
    constexpr std::int64_t longestLineEnd = 2;
    const auto isMet = [&](std::int64_t start) {
        return first.lengths.lower_bound(end - start) !=
               first.lengths.upper_bound(end - start + longestLineEnd);
    };
    const auto leadsBehind = [&](std::int64_t position) {
        ByteCursor cursor(file, std::max<std::int64_t>(position, 0));
        const std::int64_t start = cursor.position();
        skipSpace(cursor);
        read += cursor.position() - start;
        return cursor.position() == first.behind;
    };
    return (isMet(0) || isMet(first.header)) && !leadsBehind(section) && !leadsBehind(first.header + section);
}

}  // namespace PDF_Base
