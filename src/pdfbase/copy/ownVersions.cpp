#include "pdfbase/copy/ownVersions.h"

#include <algorithm>
#include <set>
#include <utility>

#include "pdfbase/copy/pageCopy.h"
#include "pdfbase/document/destinations.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/io/reader.h"
#include "pdfbase/object/containedReferences.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/page/sharedPictures.h"

namespace PDF_Base {

namespace {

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
    FieldStates fields = statesOfFields(shared, *page.getOwner()->getDocImpl());
    std::erase_if(fields, [this](const auto& field) { return versions_.contains(field.first); });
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
    for (const auto& [field, state] : fields) {
        if (const auto version = versions_.find(field); version != versions_.end()) {
            version->second.state = state;
        }
    }
}

UnpackingBudget& OwnVersions::budgetFor(const PDFDocImpl& source) {
    const std::int64_t length = source.source.reader ? source.source.reader->sourceLength() : 0;
    return budgets_.try_emplace(&source, length).first->second;
}

// Thousands of pages may share a list of thousands of annotations. The budget is enough for all pages of an
// ordinary document.
void OwnVersions::payForReading(const PDFObjectArray* annotations, const PDFDocImpl& source) {
    constexpr std::size_t costOfAnnotation = 1000;
    budgetFor(source).take(annotations ? costOfAnnotation * annotations->elements.size() : 0);
}

void OwnVersions::copyAnnotations(PDFPage& page) {
    PDFDocImpl& source = *page.getOwner()->getDocImpl();
    auto* const reference = objectAs<PDFIndirect>(page.getPageIndObj());
    auto* const annotations = entry<PDFObjectArray>(page.getPageDic(), "/Annots", source.owner);
    if (!reference || !annotations) {
        return;
    }
    CopiedFields& copied = document_.merge.copiedFields[&source];
    const auto copy = makeObject<PDFDictionary>();
    copy->put("/Annots", annotations->clone(true));
    const OwnAnnotations own =
        giveOwnAnnotations(*copy, *reference, source, copied, reference->getReference());
    for (const auto& object : own.objects) {
        source.merge.lentObjects.insert(object->getReference());
    }
    for (const auto& [number, field] : own.fields) {
        copied.list(source, *field);
        copied.addUnlisted(source, field);
    }
    page.getPageDic()->store("/Annots", copyFrom(source.owner, *copy->getValueOf("/Annots")).get());
}

bool OwnVersions::hasOlderFields(PDFPage& page) try {
    PDFDocImpl& source = *page.getOwner()->getDocImpl();
    const auto* const annotations = entry<PDFObjectArray>(page.getPageDic(), "/Annots", source.owner);
    if (!annotations || versions_.empty()) {
        return false;
    }
    payForReading(annotations, source);
    return std::ranges::any_of(statesOfFields(annotations, source), [this](const auto& field) {
        const auto version = versions_.find(field.first);
        return version != versions_.end() && version->second.state != field.second;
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
    budgets_.erase(&source);
    scales_.erase(keyOf(page.getPageIndObj(), source));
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

bool isPageTreePart(const PDFDictionary& object) {
    return object.isType("/Page") || object.isType("/Pages") || object.isType("/Catalog");
}

PDFIndirect referenceTo(const CopyKey& object) {
    return {object.reference.number, object.reference.generation, object.document->owner};
}

}  // namespace PDF_Base
