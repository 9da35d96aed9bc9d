/*
 * Walks a document's object graph breadth first and records each object's use, a few flags and its
 * outgoing references. The constructor starts the list with the catalog, the pages and the targets
 * of the trailer, then reads it from front to back while read() appends newly found objects at the
 * end. Each read loads one object through PreparedObjects, walks its nested values with a stack
 * and adds the references to one shared list, where every object has a consecutive slice. The
 * first path that reaches an object fixes its index and use, so the order of the steps affects the
 * result.
 */
#include "linearizer/objectUse.h"

#include <array>
#include <string_view>
#include <utility>

#include "pdfbase/object/array.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/object/stream.h"

namespace PDF_Linearizer {

using namespace PDF_Base;

namespace {

// Also the mask for the 30 bits of Reference::target. add() stops at this count, so the highest
// index is one less and the mask never changes an index.
constexpr ObjectUse::Index mostObjects = (1U << 30U) - 1;

struct NamedUse {
    std::string_view key;
    PageUse use;
};
// What a page uses an object for, by the key that leads to the object. A value with any other key has the
// same use as the dictionary in which it stands. The keys in `pageUses` count only in the page itself.
constexpr std::array<NamedUse, 11> namedUses = {{{"/Font", PageUse::font},
                                                 {"/XObject", PageUse::drawnObject},
                                                 {"/ExtGState", PageUse::otherResource},
                                                 {"/ColorSpace", PageUse::otherResource},
                                                 {"/Pattern", PageUse::otherResource},
                                                 {"/Shading", PageUse::otherResource},
                                                 {"/Properties", PageUse::otherResource},
                                                 {"/Resources", PageUse::resource},
                                                 {"/FontFile", PageUse::fontFile},
                                                 {"/FontFile2", PageUse::fontFile},
                                                 {"/FontFile3", PageUse::fontFile}}};
// Bookmarks name the part of the document's structure that they lead to, and so do destinations. The other
// key tells them from the pictures of a check box, which may have any names. Resources may have any names,
// too, and often there are many in one dictionary, so these keys never count among resources.
constexpr std::pair<const char*, const char*> structureKeys[] = {{"/SE", "/Title"}, {"/SD", "/D"}};
constexpr std::array<NamedUse, 3> pageUses = {
    {{"/Annots", PageUse::annotation}, {"/B", PageUse::bead}, {"/Contents", PageUse::content}}};

template <std::size_t count>
PageUse useOf(const std::array<NamedUse, count>& uses, std::string_view key, PageUse otherwise) {
    for (const NamedUse& named : uses) {
        if (named.key == key) {
            return named.use;
        }
    }
    return otherwise;
}

}  // namespace

ObjectUse::ObjectUse(PreparedObjects& objects) : prepared_(objects) {
    add(objects.catalog(), PageUse::other);
    for (const IndirectObj& page : objects.pages()) {
        objects_[add(page, PageUse::other)].isPage = true;
    }
    readEntries(objects.contents().trailer(), IndirectObj(), trailerEntries_);
    trailerEntries_.erase("/Root");
    // Counts by index because read() appends to `objects_`, which can move its elements. The loop
    // ends even when objects refer to each other in a circle, since add() lists each object once.
    for (Index object = 0; object < objects_.size(); ++object) {
        read(object);
    }
}

ObjectUse::Index ObjectUse::find(const IndirectObj& reference) const {
    // Number and generation share one key, built as in add(): number 5 with generation 1 gives 5 *
    // 2^32 + 1.
    const auto found = indices_.find(std::uint64_t{reference.number} << 32 | reference.generation);
    return found == indices_.end() ? none : found->second;
}

ObjectUse::Index ObjectUse::add(const IndirectObj& reference, PageUse use) {
    const auto index = static_cast<Index>(objects_.size());
    // For a known object, try_emplace() keeps the old index and `use` is ignored.
    const auto [entry, isNew] =
        indices_.try_emplace(std::uint64_t{reference.number} << 32 | reference.generation, index);
    if (isNew) {
        if (objects_.size() == mostObjects) {
            throw Failure(Failure::UNSUPPORTED, "too many objects");
        }
        objects_.push_back({.reference = reference, .use = use});
    }
    return entry->second;
}

void ObjectUse::read(Index index) {
    const IndirectObj reference = objects_[index].reference;
    const auto loaded = prepared_.load(reference);
    const auto* const stream = objectAs<PDFStream>(loaded.get());
    const auto* const dictionary = stream ? stream->getParam() : objectAs<PDFDictionary>(loaded.get());
    Object& object = objects_[index];
    const PageUse use = object.use;           // copied, because the list grows below
    object.exists = isPresent(loaded.get());  // a null object counts as missing
    object.isStream = stream != nullptr;
    // A mark set by the constructor stays. The flag must be final before collect(), which looks it
    // up to decide whether the page keys count.
    object.isPage = object.isPage || (dictionary && !stream && dictionary->isType(PDFName("/Page")));
    object.isSignature = dictionary && !stream && isSignature(*dictionary);
    // `firstReference` has 32 bits, so a slice can't start beyond this value.
    if (references_.size() > 0xFFFFFFFF) {
        throw Failure(Failure::UNSUPPORTED, "too many objects");
    }
    const std::size_t first = references_.size();
    // This pass gathers into vectors of its own, so `first` stays right. The collect() below finds
    // the same references again for the catalog's slice.
    if (reference == prepared_.catalog() && dictionary) {
        readEntries(*dictionary, reference, catalogEntries_);
    }
    collect({loaded.get(), use, ORDINARY}, reference, references_);
    // Looked up again because collect() may have moved the list, which leaves `object` dangling.
    // If `references_` grew from 40 to 43, the slice starts at 40 and has 3 references.
    objects_[index].firstReference = static_cast<std::uint32_t>(first);
    objects_[index].referenceCount = static_cast<std::uint32_t>(references_.size() - first);
}

void ObjectUse::readEntries(const PDFDictionary& dictionary, const IndirectObj& holder, Entries& entries) {
    for (const auto& [key, value] : dictionary.entries()) {
        std::vector<Reference> found;
        collect({value.get(), PageUse::other, ORDINARY}, holder, found);
        for (const Reference reference : found) {
            // Targets of other kinds are still listed as objects, but not under the entry. An
            // entry without ordinary references gets no list at all.
            if (reference.kind == ORDINARY) {
                entries[key].push_back(reference.target);
            }
        }
    }
}

// References are recorded but not followed; the constructor's loop reads their targets later. The
// stack `open_` replaces recursion, so deeply nested values don't use up the call stack. It is a
// member shared by all calls, so a walk must end before the next one starts.
void ObjectUse::collect(Value start, const IndirectObj& holder, std::vector<Reference>& found) {
    const Index self = find(holder);
    const bool isPage = self != none && objects_[self].isPage;
    open_.assign(1, start);
    while (!open_.empty()) {
        // A copy, because openEntries() still reads from it while pushing to `open_`.
        const Value value = open_.back();
        open_.pop_back();
        if (const auto* const reference = objectAs<PDFIndirect>(value.object)) {
            if (const auto number = prepared_.contents().numberOf(*reference, holder)) {
                Reference& added = found.emplace_back();
                added.target = add(*number, value.use) & mostObjects;
                added.kind = value.kind & 3U;
            }
        } else if (const auto* const dictionary = objectAs<PDFDictionary>(value.object)) {
            // Only the outermost dictionary is the page itself. A dictionary inside it may have
            // the same keys with another meaning.
            openEntries(*dictionary, value, isPage && value.object == start.object, false);
        } else if (const auto* const stream = objectAs<PDFStream>(value.object)) {
            if (stream->getParam()) {
                openEntries(*stream->getParam(), value, false, true);
            }
        } else if (const auto* const array = objectAs<PDFObjectArray>(value.object)) {
            // Pushed in reverse, so that the first element is popped first and new objects get
            // their indices in the order of the array.
            for (auto element = array->elements.rbegin(); element != array->elements.rend(); ++element) {
                open_.push_back({element->get(), value.use, value.kind});
            }
        }
    }
}

void ObjectUse::openEntries(const PDFDictionary& dictionary, const Value& from, bool isPage, bool isStream) {
    const bool isResource = from.use != PageUse::annotation && from.use != PageUse::other;
    // The entries are opened from the last to the first: what is opened last is looked at first.
    for (auto entry = dictionary.entries().rbegin(); entry != dictionary.entries().rend(); ++entry) {
        const auto& [key, value] = *entry;
        // An object that is referred to only as a stream's length therefore never enters the list.
        if (isStream && key == "/Length") {  // the length is written as a number
            continue;
        }
        // For example, /Resources in a page gives `resource`, /Font inside it gives `font`, and a
        // font's own name there matches no key and keeps `font`.
        PageUse use = useOf(namedUses, key, from.use);
        std::uint32_t kind = from.kind;
        if (isPage) {
            use = useOf(pageUses, key, use);
            kind = key == "/Parent" ? TO_PARENT : key == "/Thumb" ? TO_THUMBNAIL : ORDINARY;
        }
        for (const auto& [structureKey, besideIt] : structureKeys) {
            // Comes after the page keys, so this kind replaces theirs. Values nested below the
            // entry take over the kind through `from.kind`.
            if (key == structureKey && !isResource && dictionary.entries().contains(besideIt)) {
                kind = TO_STRUCTURE;
            }
        }
        open_.push_back({value.get(), use, kind});
    }
}

}  // namespace PDF_Linearizer
