#include "pdfbase/copy/ownVersions.h"

#include <algorithm>
#include <set>
#include <utility>

#include "pdfbase/copy/pageCopy.h"
#include "pdfbase/document/destinations.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/io/abandonedObjects.h"
#include "pdfbase/io/reader.h"
#include "pdfbase/object/containedReferences.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/page/sharedPictures.h"

namespace PDF_Base {

namespace {

bool isPageTreePart(const PDFDictionary& object) {
    return object.isType("/Page") || object.isType("/Pages") || object.isType("/Catalog");
}

// Returns a copy that may stand in another document. Each reference in it names the document that it leads
// into.
PDFSmartPtr<PDFObject> copyFrom(PDFDocument* source, PDFObject& original) {
    const PDFSmartPtr<PDFObject> copy = original.clone(true);
    forEachReference(copy.get(), [source](PDFIndirect& reference) {
        if (!reference.getDoc()) {
            reference.setDoc(source);
        }
    });
    return copy;
}

// Thousands of pages may share a list of thousands of annotations. The budget is enough for all pages of an
// ordinary document.
void payForReading(const PDFObjectArray* annotations, UnpackingBudget& budget) {
    constexpr std::size_t costOfAnnotation = 1000;
    budget.take(annotations ? costOfAnnotation * annotations->elements.size() : 0);
}

// Calls `get(reference)` for each object of the other document that makes up what an added page shows: the
// page, the list of its annotations, these with their popups, and the fields above them. `get` returns the
// object.
template <class Get>
void visitShown(PDFPage& page, Get get) {
    const PDFDocImpl& source = *page.getOwner()->getDocImpl();
    const auto read = [&](PDFObject* value) {
        const auto* const reference = objectAs<PDFIndirect>(value);
        const bool isOfSource = reference && originalKey(*reference, source).document == &source;
        return isOfSource ? get(reference->getReference()) : followed(value, page.getOwner());
    };
    std::set<CopyKey> known;
    const auto readNew = [&](PDFObject* value) -> PDFDictionary* {
        auto* const named = followed<PDFDictionary>(value, page.getOwner());
        const bool isNew = named && !isPageTreePart(*named) && known.insert(keyOf(value, source)).second;
        return isNew ? objectAs<PDFDictionary>(read(value)) : nullptr;
    };
    auto* const dictionary = objectAs<PDFDictionary>(read(page.getPageIndObj()));
    const auto* const list =
        dictionary ? objectAs<PDFObjectArray>(read(dictionary->getValueOf("/Annots"))) : nullptr;
    for (std::size_t i = 0; list && i < list->elements.size(); ++i) {
        PDFDictionary* annotation = readNew(list->elements[i].get());
        if (annotation) {
            readNew(annotation->getValueOf("/Popup"));
        }
        while (annotation) {
            annotation = readNew(annotation->getValueOf("/Parent"));
        }
    }
}

// Gives objects of a document another content, until this object is destroyed.
class ExchangedObjects {
public:
    ExchangedObjects() = default;
    ~ExchangedObjects() {
        for (auto& [place, object] : before_) {
            std::swap(*place, object);
        }
    }
    ExchangedObjects(const ExchangedObjects&) = delete;
    ExchangedObjects& operator=(const ExchangedObjects&) = delete;

    void put(PDFSmartPtr<PDFObject>& place, const PDFSmartPtr<PDFObject>& object) {
        before_.emplace_back(&place, place);
        place = object;
    }

private:
    std::vector<std::pair<PDFSmartPtr<PDFObject>*, PDFSmartPtr<PDFObject>>> before_;
};

}  // namespace

void OwnVersions::takeShared(PDFPage& page, const PDFName& key) {
    if (key == "/Resources" && !std::exchange(page.hasOwnResources_, true)) {
        takeResources(page);
    } else if (key == "/Annots" && !std::exchange(page.hasOwnAnnotations_, true)) {
        takeAnnotations(page);
    }
}

void OwnVersions::takePage(PDFPage& page) {
    const PDFSmartPtr<PDFDictionary> complete = completeCopy(page, true);
    if (!complete) {
        return;
    }
    page.setOwnDictionary(PDFSmartPtr<PDFDictionary>(copyFrom(page.getOwner(), *complete).get()));
    const PDFPage& original = *page.original_;
    if (original.hasOwnAnnotations_) {
        page.getAnnots();
    }
    const OwnVersions& others = original.getDocument()->getDocImpl()->ownVersions;
    const CopyKey key = keyOf(page.getPageIndObj(), *page.getOwner()->getDocImpl());
    if (const auto scale = others.scales_.find(key); &others != this && scale != others.scales_.end()) {
        scales_.insert(*scale);
    }
}

void OwnVersions::takeResources(PDFPage& page) {
    const auto takeEntry = [&page](PDFDictionary& holder, const PDFName& key) {
        auto* const shared = entry<PDFDictionary>(&holder, key, page.getOwner());
        if (shared && objectAs<PDFIndirect>(holder.getValueOf(key))) {
            holder.store(key, copyFrom(page.getOwner(), *shared).get());
        }
        return entry<PDFDictionary>(&holder, key, page.getOwner());
    };
    // Thousands of pages may share a list of thousands of pictures. Shorter lists stay whole, because
    // programs draw pictures of a letterhead by their names.
    constexpr int longList = 200;
    auto* const pictures = entry<PDFDictionary>(
        entry<PDFDictionary>(page.getPageDic(), "/Resources", page.getOwner()), "/XObject", page.getOwner());
    const PDFSmartPtr<PDFDictionary> needed =
        pictures && pictures->size() > longList
            ? picturesNeededOn(page, *pictures, budgetFor(*page.getOwner()->getDocImpl()))
            : nullptr;
    if (PDFDictionary* const resources = takeEntry(*page.getPageDic(), "/Resources")) {
        if (needed) {
            resources->store("/XObject", copyFrom(page.getOwner(), *needed).get());
        }
        const PDFDictionary::Entries kinds = resources->entries();
        for (const auto& [kind, named] : kinds) {
            takeEntry(*resources, kind);
        }
    }
}

void OwnVersions::takeAnnotations(PDFPage& page) {
    PDFDictionary& holder = *page.getPageDic();
    auto* const shared = entry<PDFObjectArray>(&holder, "/Annots");
    if (!shared) {
        return;
    }
    const PDFSmartPtr<PDFObjectArray> own(copyFrom(page.getOwner(), *shared).get());
    holder.store("/Annots", own.get());
    AddedObjects added;
    std::set<PDFDictionary*> taken;
    const auto takeNamed = [&](PDFObject* value) {
        PDFDictionary* const dictionary = take(value, page, added);
        return dictionary && taken.insert(dictionary).second ? dictionary : nullptr;
    };
    for (const auto& element : own->elements) {
        PDFDictionary* const annotation = takeNamed(element.get());
        if (annotation) {
            takeNamed(annotation->getValueOf("/Popup"));
        }
        // What a widget shows may stand in a field above it.
        PDFDictionary* field = nameOf(annotation, "/Subtype") == "/Widget" ? annotation : nullptr;
        while (field) {
            field = takeNamed(field->getValueOf("/Parent"));
        }
    }
    for (PDFDictionary* const dictionary : taken) {
        redirect(*dictionary, added);
    }
}

UnpackingBudget& OwnVersions::budgetFor(const PDFDocImpl& source) {
    const std::int64_t length = source.source.reader ? source.source.reader->sourceLength() : 0;
    return budgets_.try_emplace(&source, length).first->second;
}

void OwnVersions::remember(PDFPage& page) try {
    PDFDocImpl& source = *page.getOwner()->getDocImpl();
    const auto* const annotations = entry<PDFObjectArray>(page.getPageDic(), "/Annots", source.owner);
    payForReading(annotations, budgetFor(source));
    AddedPage added;
    added.page = &page;
    visitShown(page, [&](const IndirectObj& reference) {
        PDFObject* const object = source.parseIndirectObj(reference);
        if (object && (hasChanges(object) || !source.source.xrefEntries.contains(reference))) {
            added.changed.emplace(reference, object->clone(true));
        }
        return object;
    });
    added.fields = statesOfFields(annotations, source);
    for (const auto& [field, state] : added.fields) {
        SharedField& shared = sharedFields_[field];
        shared.state = state;
        ++shared.pages;
    }
    addedPages_.insert_or_assign(keyOf(page.getPageIndObj(), source), std::move(added));
} catch (const Failure&) {
    // The file is damaged or made to take hours: the page goes on following it.
}

void OwnVersions::recall(const CopyKey& original) {
    const auto found = addedPages_.find(original);
    if (found == addedPages_.end() || found->second.page->hasOwnAnnotations_) {
        return;
    }
    PDFPage& page = *found->second.page;
    auto& changed = found->second.changed;
    PDFDocImpl& source = *page.getOwner()->getDocImpl();
    ExchangedObjects exchanged;
    visitShown(page, [&](const IndirectObj& reference) {
        const auto then = changed.find(reference);
        const auto added = source.source.objectMap.find(reference);
        const auto row = source.source.xrefEntries.find(reference);
        if (then != changed.end()) {
            exchanged.put(added != source.source.objectMap.end() ? added->second : row->second.object,
                          then->second);
        } else if (added == source.source.objectMap.end() && hasChanges(source.parseIndirectObj(reference))) {
            exchanged.put(row->second.object, PDF_Base::originalOf(source, reference, row->second));
        }
        return source.parseIndirectObj(reference);
    });
    if (!page.hasOwnDictionary()) {
        page.pageDictionary_ = nullptr;  // is read again
        try {
            takePage(page);
        } catch (...) {
            page.pageDictionary_ = nullptr;  // the exchanged one goes now
            throw;
        }
    }
    page.getAnnots();
    changed.clear();
}

bool OwnVersions::hasOtherFields(PDFPage& page) try {
    PDFDocImpl& source = *page.getOwner()->getDocImpl();
    const auto* const annotations = entry<PDFObjectArray>(page.getPageDic(), "/Annots", source.owner);
    if (!annotations || sharedFields_.empty()) {
        return false;
    }
    payForReading(annotations, budgetFor(source));
    return std::ranges::any_of(statesOfFields(annotations, source), [this](const auto& field) {
        const auto shared = sharedFields_.find(field.first);
        return shared != sharedFields_.end() && shared->second.state != field.second;
    });
} catch (const Failure&) {
    return false;  // fields that can't be read are left to whoever needs them
}

// Returns the dictionary that a value is or leads to; null when there is none. A reference to a dictionary of
// another document leads to the own version from then on. Pages and the catalog get no versions here, though
// a damaged file may name them as annotations.
PDFDictionary* OwnVersions::take(PDFObject* value, const PDFPage& page, AddedObjects& added) {
    auto* const reference = objectAs<PDFIndirect>(value);
    auto* const dictionary = followed<PDFDictionary>(value);
    if (!reference || !dictionary || isPageTreePart(*dictionary)) {
        return dictionary;
    }
    const CopyKey key = originalKey(*reference, document_);
    if (key.document == &document_) {
        return dictionary;
    }
    const bool isOfPage = key.document == page.getOwner()->getDocImpl();
    PDFSmartPtr<PDFIndirect>& version = isOfPage ? versions_[key].reference : added[key];
    if (!version) {
        // A file may have thousands of objects that are nothing but references to the same large annotation.
        PDFSmartPtr<PDFIndirect>& copy = added[{{}, nullptr, dictionary}];
        if (!copy) {
            copy = document_.addObject(copyFrom(reference->getDoc(), *dictionary).get());
        }
        version = copy;
        if (isOfPage) {
            document_.merge.lentObjects.insert(version->getReference());
            originals_.emplace(version->getReference(), key);
        }
    }
    if (isOfPage && originalsOn_[&page].insert(key).second) {
        ++versions_[key].pages;
    }
    *reference = *version;
    return followed<PDFDictionary>(reference);
}

// Lets references to originals lead to the versions.
void OwnVersions::redirect(PDFObject& holder, const AddedObjects& added) const {
    forEachReference(&holder, [&](PDFIndirect& reference) {
        const CopyKey key = originalKey(reference, document_);
        const auto version = versions_.find(key);
        const auto copy = added.find(key);
        reference = version != versions_.end() ? *version->second.reference
                    : copy != added.end()      ? *copy->second
                                               : referenceTo(key);
    });
}

void OwnVersions::forget(const PDFPage& page) {
    for (const CopyKey& original : originalsOn_[&page]) {
        if (--versions_.at(original).pages == 0) {
            versions_.erase(original);
        }
    }
    originalsOn_.erase(&page);
    const PDFDocImpl& source = *page.getOwner()->getDocImpl();
    const CopyKey original = keyOf(page.getPageIndObj(), source);
    if (const auto added = addedPages_.find(original);
        added != addedPages_.end() && added->second.page == &page) {
        for (const auto& [field, state] : added->second.fields) {
            if (--sharedFields_.at(field).pages == 0) {
                sharedFields_.erase(field);
            }
        }
        addedPages_.erase(added);
    }
    budgets_.erase(&source);
    scales_.erase(original);
}

void OwnVersions::scaleDestinationsTo(const CopyKey& page, float horizontal, float vertical) {
    Scale& scale = scales_[page];
    scale.horizontal *= horizontal;
    scale.vertical *= vertical;
}

PDFSmartPtr<PDFObjectArray> OwnVersions::scaled(const PDFObjectArray* destination,
                                                const PDFDocImpl& source) const {
    const auto* const page = !scales_.empty() && destination && !destination->elements.empty()
                                 ? objectAs<PDFIndirect>(destination->elements[0].get())
                                 : nullptr;
    const auto scale = page ? scales_.find({page->getReference(), &source, nullptr}) : scales_.end();
    if (scale == scales_.end()) {
        return nullptr;
    }
    const PDFSmartPtr<PDFObjectArray> copy(const_cast<PDFObjectArray*>(destination)->clone(true).get());
    scaleDestination(*copy, scale->second.horizontal, scale->second.vertical);
    return copy;
}

CopyKey OwnVersions::originalOf(const IndirectObj& reference) const {
    const auto original = originals_.find(reference);
    return original == originals_.end() ? CopyKey{reference, &document_, nullptr} : original->second;
}

CopyKey originalKey(const PDFIndirect& reference, const PDFDocImpl& document) {
    const PDFDocImpl& holder = reference.getDoc() ? *reference.getDoc()->getDocImpl() : document;
    return holder.ownVersions.originalOf(reference.getReference());
}

PDFIndirect referenceTo(const CopyKey& object) {
    return {object.reference.number, object.reference.generation, object.document->owner};
}

}  // namespace PDF_Base
