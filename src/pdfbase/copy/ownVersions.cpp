#include "pdfbase/copy/ownVersions.h"

#include <vector>

#include "pdfbase/copy/pageCopy.h"
#include "pdfbase/document/destinations.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/object/containedReferences.h"
#include "pdfbase/object/entries.h"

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

}  // namespace

void lendAnnotations(PDFDictionary& page, PDFDocImpl& source) {
    std::map<const PDFDictionary*, PDFSmartPtr<PDFIndirect>> lent;  // by the annotations
    std::vector<PDFObject*> open = {entry<PDFObjectArray>(&page, "/Annots")};
    while (!open.empty()) {
        PDFObject* const holder = open.back();
        open.pop_back();
        forEachReference(holder, [&](PDFIndirect& reference) {
            auto* const annotation = followed<PDFDictionary>(&reference, source.owner);
            if (!annotation || !reference.getDoc() || reference.getDoc() == source.owner ||
                isPageTreePart(*annotation)) {
                return;
            }
            if (nameOf(annotation, "/Subtype") == "/Widget") {
                reference = reference.getDoc()->getDocImpl()->ownVersions.originalOf(reference);
                return;
            }
            const auto [copy, isNew] = lent.try_emplace(annotation);
            if (isNew) {
                copy->second = source.addObject(annotation->clone(true).get());
                source.merge.lentObjects.insert(copy->second->getReference());
                open.push_back(followed(copy->second.get()));
            }
            reference = *copy->second;
        });
    }
}

void OwnVersions::takePage(PDFPage& page) {
    const PDFSmartPtr<PDFDictionary> complete = completeCopy(page, true);
    if (!complete) {
        return;
    }
    const PDFSmartPtr<PDFDictionary> own(copyFrom(page.getOwner(), *complete).get());
    page.setOwnDictionary(own);
    if (const PDFDictionary* const resources = take(own->getValueOf("/Resources"))) {
        for (const auto& [kind, named] : resources->entries()) {
            take(named.get());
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
    std::vector<PDFDictionary*> taken;
    for (const auto& element : own->elements) {
        PDFDictionary* const annotation = take(element.get());
        taken.push_back(annotation);
        if (PDFObject* const popup = annotation ? annotation->getValueOf("/Popup") : nullptr) {
            taken.push_back(take(popup));
        }
    }
    for (PDFDictionary* const annotation : taken) {
        if (annotation) {
            redirect(*annotation);
        }
    }
}

// Returns the dictionary that a value is or leads to; null when there is none. A reference to a dictionary of
// another document leads to the own version from then on. Pages and the catalog get no versions here, though
// a damaged file may name them as annotations.
PDFDictionary* OwnVersions::take(PDFObject* value) {
    auto* const reference = objectAs<PDFIndirect>(value);
    auto* const dictionary = followed<PDFDictionary>(value);
    const bool isForeign = reference && reference->getDoc() != document_.owner;
    if (!isForeign || !dictionary || isPageTreePart(*dictionary)) {
        return dictionary;
    }
    const auto [version, isNew] = versions_.try_emplace(keyOf(reference, *reference->getDoc()->getDocImpl()));
    if (isNew) {
        version->second = document_.addObject(copyFrom(reference->getDoc(), *dictionary).get());
        document_.merge.lentObjects.insert(version->second->getReference());
        originals_.emplace(version->second->getReference(), reference->clone(true).get());
    }
    *reference = *version->second;
    return followed<PDFDictionary>(reference);
}

// Lets references to originals lead to the versions.
void OwnVersions::redirect(PDFObject& holder) const {
    forEachReference(&holder, [this](PDFIndirect& reference) {
        const auto version = versions_.find(keyOf(&reference, *reference.getDoc()->getDocImpl()));
        if (version != versions_.end()) {
            reference = *version->second;
        }
    });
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

const PDFIndirect& OwnVersions::originalOf(const PDFIndirect& reference) const {
    const auto original =
        reference.getDoc() == document_.owner ? originals_.find(reference.getReference()) : originals_.end();
    return original == originals_.end() ? reference : *original->second;
}

}  // namespace PDF_Base
