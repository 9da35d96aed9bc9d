// Merges what documents say about the look of all their pages: which layers are hidden, and what device
// colours mean.

#include <algorithm>
#include <cstdint>

#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/codecs/filterEngine.h"
#include "pdfbase/copy/merging.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/io/reader.h"
#include "pdfbase/io/unpackingBudget.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/stream.h"

namespace PDF_Base {

namespace {

std::set<IndirectObj> referencesIn(PDFDictionary* holder, const char* key, PDFDocument* owner) {
    std::set<IndirectObj> references;
    const auto* const array = entry<PDFObjectArray>(holder, key, owner);
    for (std::size_t i = 0; array && i < array->elements.size(); ++i) {
        if (const auto* const reference = objectAs<PDFIndirect>(array->elements[i].get())) {
            references.insert(reference->getReference());
        }
    }
    return references;
}

// The layers of one source that were copied with its pages or objects.
class Layers {
public:
    // `known` holds the object numbers of the layers that the output has already. When two sources hold the
    // same file, their layers get the same numbers in the output, and are added only once.
    Layers(PDFDocImpl& source, ObjectCopier& copier, std::set<unsigned>& known) : source_(source) {
        auto* const properties = entry<PDFDictionary>(source.getCatalog(), "/OCProperties", source.owner);
        defaults_ = entry<PDFDictionary>(properties, "/D", source.owner);
        for (const IndirectObj& layer : referencesIn(properties, "/OCGs", source.owner)) {
            if (!copier.has({layer, &source, nullptr})) {
                continue;
            }
            const auto original = makeObject<PDFIndirect>(layer.number, layer.generation, source.owner);
            const auto copy = copier.add(source, original.get(), ObjectCopier::PAGE);
            if (known.insert(copy->getReference().number).second) {
                copies_.emplace(layer, copy);
            }
        }
    }

    void addTo(PlannedChanges& changes) {
        if (copies_.empty()) {
            return;
        }
        PDFDictionary& properties = changes.neededEntry(changes.catalog(), "/OCProperties");
        PDFDictionary& defaults = changes.neededEntry(properties, "/D");
        const bool isOff = nameOf(defaults_, "/BaseState", source_.owner) == "/OFF";
        const auto shown = referencesIn(defaults_, "/ON", source_.owner);
        const auto hidden = referencesIn(defaults_, "/OFF", source_.owner);
        for (const auto& [layer, copy] : copies_) {
            const bool isHidden = hidden.contains(layer) || (isOff && !shown.contains(layer));
            appendTo(changes.array(properties, "/OCGs"), copy->clone(true));
            appendTo(changes.array(defaults, isHidden ? "/OFF" : "/ON"), copy->clone(true));
        }
        for (const char* const key : {"/Order", "/AS", "/RBGroups", "/Locked"}) {
            const PDFSmartPtr<PDFObjectArray> rows(taken(entry(defaults_, key, source_.owner), 0).get());
            for (std::size_t i = 0; rows && i < rows->elements.size(); ++i) {
                appendTo(changes.array(defaults, key), rows->elements[i]);
            }
        }
    }

private:
    // Returns a copy of the value, but only with the layers in `copies_`. Returns null when nothing is left.
    // A reference to anything but a layer is replaced by a copy of what it names.
    PDFSmartPtr<PDFObject> taken(PDFObject* value, int depth) {
        const auto* const reference = objectAs<PDFIndirect>(value);
        const auto layer = reference ? copies_.find(reference->getReference()) : copies_.end();
        if (layer != copies_.end()) {
            return layer->second->clone(true);
        }
        PDFObject* const named = followed(value, source_.owner);
        const auto* const dictionary = objectAs<PDFDictionary>(named);
        if (!named || (dictionary && dictionary->isType(PDFName("/OCG")))) {
            return nullptr;
        }
        if (!reference) {
            return copyOf(named, depth);
        }
        const auto [place, isNew] = isOpen_.emplace(reference->getReference(), false);
        if (place->second || (!isNew && repeatable_ <= 0)) {
            return nullptr;
        }
        repeatable_ -= isNew ? 0 : static_cast<std::int64_t>(textLength(*named));
        place->second = true;
        auto copy = copyOf(named, depth);
        place->second = false;
        return copy;
    }

    PDFSmartPtr<PDFObject> copyOf(PDFObject* value, int depth) {
        constexpr int deepest = 30;
        auto* const dictionary = objectAs<PDFDictionary>(value);
        const auto* const array = objectAs<PDFObjectArray>(value);
        if (depth > deepest) {
            return nullptr;
        }
        if (array) {
            const auto copy = makeObject<PDFObjectArray>();
            for (const auto& element : array->elements) {
                if (const auto part = taken(element.get(), depth + 1)) {
                    appendTo(*copy, part);
                }
            }
            // Strings are headings. An array that has nothing else is left out.
            const bool isEmpty =
                std::all_of(copy->elements.begin(), copy->elements.end(),
                            [](const auto& element) { return objectAs<PDFString>(element.get()); });
            return isEmpty ? PDFSmartPtr<PDFObject>() : copy;
        }
        if (dictionary) {
            const auto copy = makeObject<PDFDictionary>();
            for (const auto& [key, part] : dictionary->entries()) {
                copy->put(PDFName(key), taken(part.get(), depth + 1));
            }
            const bool isEmpty = dictionary->getValueOf("/OCGs") && !copy->getValueOf("/OCGs");
            return isEmpty ? PDFSmartPtr<PDFObject>() : copy;
        }
        return value->clone(true);
    }

    PDFDocImpl& source_;
    PDFDictionary* defaults_;
    std::map<IndirectObj, PDFSmartPtr<PDFIndirect>> copies_;
    // The references that taken() has followed. The value is true while the object that the reference names
    // is being copied. If the object refers to itself, this inner reference is left out, because the copying
    // would never end.
    std::map<IndirectObj, bool> isOpen_;
    // How many more bytes may be copied for references that taken() has followed before. Without this limit,
    // a small file could become a huge one.
    std::int64_t repeatable_ = 1'000'000;
};

// A description that is equal for documents with the same output intents. It is empty when a document has
// none, and when a hostile document's intents would fill the memory.
std::vector<std::uint8_t> intentsOf(PDFDocImpl& document) {
    UnpackingBudget limit(document.source.reader ? document.source.reader->sourceLength() : 0);
    std::vector<std::uint8_t> description;
    const auto* const intents =
        entry<PDFObjectArray>(document.getCatalog(), "/OutputIntents", document.owner);
    for (std::size_t i = 0; intents && i < intents->elements.size(); ++i) {
        auto* const intent = followed<PDFDictionary>(intents->elements[i].get(), document.owner);
        const auto* const condition = entry<PDFString>(intent, "/OutputConditionIdentifier", document.owner);
        std::string text = nameOf(intent, "/S", document.owner).value_or("") + '\n';
        text += condition ? condition->bytes() : std::string_view();
        text += '\n';
        std::vector<std::uint8_t> decoded;
        std::size_t work = 0;
        if (const auto* const profile = entry<PDFStream>(intent, "/DestOutputProfile", document.owner)) {
            PDFFilter filters;
            filters.read(profile->getParam());
            // A damaged profile is compared as it is.
            decoded.assign(profile->bytes().begin(), profile->bytes().end());
            work = CountedDecoding(filters, profile->bytes(), decoded,
                                   std::min(limit.left(), maximumFilterOutput))
                       .work;
        }
        const std::size_t cost = text.size() + std::max(work, decoded.size());
        if (cost > limit.left()) {
            return {};
        }
        limit.take(cost);
        description.insert(description.end(), text.begin(), text.end());
        description.insert(description.end(), decoded.begin(), decoded.end());
    }
    return description;
}

}  // namespace

void mergeLayers(const SourceList& sources, ObjectCopier& copier, PlannedChanges& changes) {
    std::set<unsigned> known;
    for (PDFDocImpl* const source : sources) {
        Layers(*source, copier, known).addTo(changes);
    }
}

void mergeOutputIntents(const SourceList& sources, ObjectCopier& copier, PlannedChanges& changes) {
    const std::vector<std::uint8_t> first = intentsOf(*sources.front());
    if (first.empty() || std::any_of(sources.begin() + 1, sources.end(),
                                     [&](PDFDocImpl* source) { return intentsOf(*source) != first; })) {
        return;
    }
    PDFObject* const intents = sources.front()->getCatalog()->getValueOf("/OutputIntents");
    changes.catalog().put("/OutputIntents", copier.add(*sources.front(), intents, ObjectCopier::PAGE));
}

}  // namespace PDF_Base
