// The copier follows references with a work list and not by recursion, so a chain of references may have any
// length. An object that must differ from its original is copied in memory and changed there.

#include "pdfbase/copy/objectCopier.h"

#include <algorithm>
#include <array>
#include <iterator>

#include "pdfbase/document/destinations.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/fields/signatureSearch.h"
#include "pdfbase/fonts/font.h"
#include "pdfbase/io/fileWriter.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/stream.h"

namespace PDF_Base {

namespace {

bool isPageTreePart(PDFObject* object) {
    const auto* const dictionary = objectAs<PDFDictionary>(object);
    return dictionary && (dictionary->isType(PDFName("/Page")) || dictionary->isType(PDFName("/Pages")) ||
                          dictionary->isType(PDFName("/Catalog")));
}

bool isSurrounding(std::string_view key) {
    constexpr std::array<std::string_view, 4> keys = {"/D", "/Dest", "/Parent", "/Page"};
    return std::find(keys.begin(), keys.end(), key) != keys.end();
}

// Whether the key leads to a table whose keys are chosen by the file, not by the standard. In such a table,
// "/D" may be a font, or a letter of a font, and not a destination.
bool isTableOfNames(std::string_view key) {
    return key == "/Resources" || key == "/CharProcs" || key == "/ColorSpace";
}

// A dictionary whose values are all references, dictionaries or arrays counts as such a table, too. Examples
// are a list of fonts, and the pictures of an annotation.
bool isTableOfNames(const PDFDictionary& dictionary) {
    return std::all_of(dictionary.entries().begin(), dictionary.entries().end(), [](const auto& entry) {
        PDFObject* const value = entry.second.get();
        return objectAs<PDFIndirect>(value) || objectAs<PDFDictionary>(value) ||
               objectAs<PDFObjectArray>(value);
    });
}

// Looks for an entry that holds only the name of a destination. Returns the key of this entry and the
// destination itself. Returns null for both when no destination is found. Copies need the destination itself,
// because the table of names isn't copied.
std::pair<const char*, PDFObjectArray*> namedDestination(PDFDictionary& dictionary, PDFDocImpl& source) {
    const auto* const action = objectAs<PDFName>(dictionary.getValueOf("/S"));
    for (const char* key : {"/Dest", "/D"}) {
        PDFObject* const value = dictionary.getValueOf(key);
        if (!value || (key[2] == '\0' && !(action && *action == "/GoTo"))) {
            continue;
        }
        PDFObject* const name = followed(value);
        if (PDFObjectArray* const array =
                destinationArray(source.owner, findNamedDestination(source.owner, name))) {
            return {key, array};
        }
    }
    return {};
}

// Whether an action names a part of the document's structure besides its destination.
bool leadsToStructure(PDFDictionary& dictionary) {
    const auto* const action = objectAs<PDFName>(dictionary.getValueOf("/S"));
    return action && *action == "/GoTo" && dictionary.getValueOf("/SD");
}

// Visits all dictionaries in an object, and the object itself when it is a dictionary. References aren't
// followed, and streams aren't visited.
template <class Visitor>
void forEachDictionary(PDFObject* object, Visitor visit) {
    std::vector<PDFObject*> open = {object};
    while (!open.empty()) {
        PDFObject* const value = open.back();
        open.pop_back();
        if (auto* const dictionary = objectAs<PDFDictionary>(value)) {
            visit(*dictionary);
            for (const auto& [key, entry] : dictionary->entries()) {
                open.push_back(entry.get());
            }
        } else if (const auto* const array = objectAs<PDFObjectArray>(value)) {
            for (const auto& element : array->elements) {
                open.push_back(element.get());
            }
        }
    }
}

// Returns the key of an entry that holds a destination on a page which has another size in the target, and
// the scaled destination. Returns null for both when there is none.
std::pair<const char*, PDFSmartPtr<PDFObjectArray>> scaledDestination(PDFDictionary& dictionary,
                                                                      PDFDocImpl& source,
                                                                      const OwnVersions& versions) {
    for (const char* const key : {"/Dest", "/D"}) {
        if (auto scaled = versions.scaled(followed<PDFObjectArray>(dictionary.getValueOf(key)), source)) {
            return {key, std::move(scaled)};
        }
    }
    return {};
}

// The object as it can stand in another file: without signatures, with destinations in the place of their
// names, and without the parts of the document's structure to which links may lead. These parts would bring
// along the structure of all pages, with texts that are read to blind people.
PDFSmartPtr<PDFObject> withoutSurroundings(const PDFSmartPtr<PDFObject>& object, PDFDocImpl& source,
                                           const OwnVersions& versions) {
    bool isBound = false;
    forEachDictionary(object.get(), [&](PDFDictionary& dictionary) {
        isBound = isBound || leadsToStructure(dictionary) || namedDestination(dictionary, source).second ||
                  hasSignatureDictionary(*source.owner, dictionary) ||
                  scaledDestination(dictionary, source, versions).second;
    });
    if (!isBound) {
        return object;
    }
    const PDFSmartPtr<PDFObject> copy = object->clone(true);
    forEachDictionary(copy.get(), [&](PDFDictionary& dictionary) {
        if (hasSignatureDictionary(*source.owner, dictionary)) {
            dictionary.remove("/V");
        }
        if (leadsToStructure(dictionary)) {
            dictionary.remove("/SD");
        }
        if (const auto [key, array] = namedDestination(dictionary, source); array) {
            dictionary.put(key, array->clone(true));
        }
        if (const auto [key, array] = scaledDestination(dictionary, source, versions); array) {
            dictionary.put(key, array);
        }
    });
    return copy;
}

// Whether the document has changed objects that pages may share. New objects need no test, because only
// changed objects lead to them.
bool hasChangedObjects(PDFDocImpl& document) {
    const auto& entries = document.source.xrefEntries;
    return std::any_of(entries.begin(), entries.end(), [&](const auto& row) {
        PDFObject* const object = row.second.object.get();
        return hasChanges(object) && !isPageTreePart(object) && object != document.getFileInfo();
    });
}

}  // namespace

void ObjectCopier::shareResources(PDFDocImpl& document, PDFDocImpl& equalDocument) {
    if (!hasChangedObjects(document) && !hasChangedObjects(equalDocument)) {
        equalDocuments_.emplace(&document, &equalDocument);
    }
}

PDFDocImpl* ObjectCopier::equalDocument(const PDFDocImpl& document) const {
    const auto found = equalDocuments_.find(&document);
    return found == equalDocuments_.end() ? nullptr : found->second;
}

void ObjectCopier::replace(const CopyKey& original, PDFObject* replacement) {
    replacements_.insert_or_assign(original, PDFSmartPtr<PDFObject>(replacement));
}

PDFSmartPtr<PDFObject> ObjectCopier::read(const CopyKey& original) const {
    const auto replacement = replacements_.find(original);
    if (replacement != replacements_.end()) {
        return replacement->second;
    }
    PDFDocImpl& document = *original.document->owner->getDocImpl();
    return PDFSmartPtr<PDFObject>(original.direct ? original.direct
                                                  : document.parseIndirectObj(original.reference));
}

PDFSmartPtr<PDFIndirect> ObjectCopier::add(PDFDocImpl& source, PDFObject* root, Reach reach) {
    const CopyKey key = keyOf(root, source);
    if (!has(key)) {
        const PDFSmartPtr<PDFObject> object = read(key);
        if (!object) {
            return nullptr;
        }
        addCopy(key, object, source, false);
        while (!steps_.empty()) {
            const Step step = steps_.back();
            steps_.pop_back();
            walk(step, reach);
        }
    }
    return makeObject<PDFIndirect>(IndirectObj(numbers_.at(key), 0));
}

void ObjectCopier::addCopy(const CopyKey& key, const PDFSmartPtr<PDFObject>& object, PDFDocImpl& source,
                           bool inResources) {
    // The first object may have come by way of other documents, so only now it is known that texts in the
    // fonts of this document are shown.
    if (sources_.insert(&source).second) {
        source.prepareFonts();
    }
    const auto* const stream = objectAs<PDFStream>(object.get());
    if (stream && !hasChanges(stream) && source.source.xrefEntries.contains(key.reference)) {
        const auto limit = limits_.try_emplace(&source, source.source.unpacking).first;
        limit->second.take(static_cast<std::size_t>(stream->getLength()));
    }
    auto& known = target_.merge.putCopyMap;
    auto number = known.find(key);
    if (number == known.end()) {
        number = known.emplace(key, target_.takeNumber(target_.source.nextObjectNumber)).first;
    }
    numbers_.emplace(key, number->second);
    places_.emplace(number->second, copies_.size());
    copies_.push_back({withoutSurroundings(object, source, target_.ownVersions), &source, number->second});
    steps_.push_back({copies_.back().object.get(), &source, inResources});
}

void ObjectCopier::walk(const Step& step, Reach reach) {
    if (const auto* const reference = objectAs<PDFIndirect>(step.value)) {
        addReference(*reference, step, reach);
        return;
    }
    if (const auto* const array = objectAs<PDFObjectArray>(step.value)) {
        for (const auto& element : array->elements) {
            steps_.push_back({element.get(), step.source, step.inResources});
        }
        return;
    }
    const auto* const stream = objectAs<PDFStream>(step.value);
    const auto* const dictionary = stream ? stream->getParam() : objectAs<PDFDictionary>(step.value);
    if (!dictionary) {
        return;
    }
    const bool isNarrow = reach == SINGLE_OBJECT && !step.inResources && !isTableOfNames(*dictionary);
    for (const auto& [key, value] : dictionary->entries()) {
        const bool isSkipped = (stream && key == "/Length") || (isNarrow && isSurrounding(key));
        if (!isSkipped) {
            steps_.push_back({value.get(), step.source, step.inResources || isTableOfNames(key)});
        }
    }
}

// The target's own objects aren't copied, but new ones may need objects of other documents. For example,
// somebody may have drawn on a page of another document.
void ObjectCopier::walkOwn(const IndirectObj& reference, const Step& from) {
    const auto added = target_.source.objectMap.find(reference);
    if (added != target_.source.objectMap.end() && !isPageTreePart(added->second.get()) &&
        walkedOwn_.insert(reference).second) {
        steps_.push_back({added->second.get(), &target_, from.inResources});
    }
}

void ObjectCopier::addReference(const PDFIndirect& named, const Step& from, Reach reach) {
    const CopyKey key = originalKey(named, *from.source);
    PDFDocImpl& source = *key.document->owner->getDocImpl();
    if (&source == &target_) {
        walkOwn(key.reference, from);
        return;
    }
    if (has(key)) {
        return;
    }
    const PDFSmartPtr<PDFObject> object = read(key);
    if (!object || (reach == PAGE && isPageTreePart(object.get()))) {
        return;
    }
    // A file may have thousands of objects that are nothing but references to the same object. All of them
    // get the same copy, unless putObject() or an earlier save has already given them numbers of their own.
    const auto [first, isNew] = firstKeys_.try_emplace(object.get(), key);
    if (!isNew && !target_.merge.putCopyMap.contains(key)) {
        numbers_.emplace(key, numbers_.at(first->second));
        return;
    }
    // Only objects from the file are shared. Objects that were added to the two documents later may differ,
    // though they have the same number.
    const bool isShared = from.inResources && source.source.xrefEntries.contains(key.reference);
    PDFDocImpl* const equal = isShared ? equalDocument(source) : nullptr;
    if (!equal) {
        addCopy(key, object, source, from.inResources);
        return;
    }
    const CopyKey shared{key.reference, equal, nullptr};
    if (!has(shared)) {
        addCopy(shared, object, source, true);
    }
    numbers_.emplace(key, numbers_.at(shared));
}

std::vector<unsigned> ObjectCopier::copiedNumbers() const {
    std::vector<unsigned> numbers;
    std::transform(copies_.begin(), copies_.end(), std::back_inserter(numbers),
                   [](const Copy& copy) { return copy.number; });
    return numbers;
}

const ObjectCopier::Copy* ObjectCopier::copyOf(const IndirectObj& reference) const {
    const auto found = reference.generation == 0 ? places_.find(reference.number) : places_.end();
    return found == places_.end() ? nullptr : &copies_[found->second];
}

PDFObject* ObjectCopier::select(const IndirectObj& reference) {
    const Copy* const copy = copyOf(reference);
    current_ = copy ? copy->source : &target_;
    return copy ? copy->object.get() : nullptr;
}

std::optional<IndirectObj> ObjectCopier::numberOf(const PDFIndirect& named) const {
    const CopyKey key = originalKey(named, *current_);
    if (key.document != &target_) {
        const auto found = numbers_.find(key);
        return found == numbers_.end() ? std::nullopt : std::optional(IndirectObj(found->second, 0));
    }
    const IndirectObj& reference = key.reference;
    // A reference to an object that is left out isn't written, because a later edit may give the number to
    // another object.
    const auto replacement = plan_.replacements.find(reference);
    if (replacement != plan_.replacements.end()) {
        const auto shown = plan_.shownPages.find(reference);
        return replacement->second               ? std::optional(reference)
               : shown != plan_.shownPages.end() ? std::optional(shown->second)
                                                 : std::nullopt;
    }
    // For the same reason, a reference isn't written when its number is higher than all numbers in the file
    // from which the target was loaded, and no new object of the target has this number. A reference that
    // names no document wasn't read from this file, so it needs no such test.
    const SourceState& own = target_.source;
    const unsigned highest = own.xrefEntries.empty() ? 0 : own.xrefEntries.rbegin()->first.number;
    const bool isKnown = !named.getDoc() || reference.number <= highest || own.objectMap.contains(reference);
    return isKnown ? std::optional(reference) : std::nullopt;
}

}  // namespace PDF_Base
