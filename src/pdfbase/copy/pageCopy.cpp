#include "pdfbase/copy/pageCopy.h"

#include "pdfbase/copy/objectCopier.h"
#include "pdfbase/copy/signaturePicture.h"
#include "pdfbase/document/destinations.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/io/objectWriter.h"
#include "pdfbase/object/entries.h"

namespace PDF_Base {

namespace {

// Returns the entry of the page, or of the nearest node above that has such an entry; null when there is
// none.
PDFObject* inheritedEntry(PDFDictionary* node, const char* key, PDFDocument* owner) {
    constexpr int deepestTree = 1000;  // also ends the loop when the tree has a circle
    for (int level = 0; node && level < deepestTree; ++level) {
        PDFObject* const value = node->getValueOf(key);
        PDFObject* const object = followed(value);
        if (isPresent(object)) {
            return value;
        }
        node = entry<PDFDictionary>(node, "/Parent", owner);
    }
    return nullptr;
}

PDFObject* destinationOf(PDFDictionary& link, PDFDocument* owner) {
    auto* const action = entry<PDFDictionary>(&link, "/A", owner);
    if (!action) {
        return entry(&link, "/Dest", owner);
    }
    const auto* const kind = entry<PDFName>(action, "/S", owner);
    return kind && *kind == "/GoTo" ? entry(action, "/D", owner) : nullptr;
}

bool leadsNowhere(PDFDictionary* link, PDFDocImpl& source, PDFDocImpl& target) {
    const auto* const kind = entry<PDFName>(link, "/Subtype", source.owner);
    if (!kind || *kind != "/Link") {
        return false;
    }
    PDFObject* destination = destinationOf(*link, source.owner);
    if (PDFObject* const named = findNamedDestination(source.owner, destination)) {
        destination = named;
    }
    const auto* const array = destinationArray(source.owner, destination);
    const auto* const page =
        array && !array->elements.empty() ? objectAs<PDFIndirect>(array->elements[0].get()) : nullptr;
    return page && target.outline.pageNumbers.find(target, page->getReference(), &source) == 0;
}

// The annotations that a copy of their page gets; null when all of them stay as they are.
PDFSmartPtr<PDFObjectArray> keptAnnotations(const PDFObjectArray& annotations, PDFDocument& owner,
                                            PDFDocImpl& target, SignatureWidgets& signatures,
                                            ObjectCopier& copier) {
    PDFDocImpl& source = *owner.getDocImpl();
    const auto kept = makeObject<PDFObjectArray>();
    bool isChanged = false;
    for (PDFSmartPtr<PDFObject> annotation : annotations.elements) {
        auto* const dictionary = followed<PDFDictionary>(annotation.get(), &owner);
        if (const auto* const reference = objectAs<PDFIndirect>(annotation.get())) {
            annotation = referenceTo(originalKey(*reference, source)).clone(true);
        }
        if (signatures.contains(annotation.get(), owner)) {
            isChanged = true;
            const auto picture = signatures.pictureOf(*dictionary, owner);
            if (picture && objectAs<PDFIndirect>(annotation.get())) {
                copier.replace(keyOf(annotation.get(), source), picture.get());
            } else {
                annotation = picture.get();
            }
        } else if (target.output.checkAnnotation && leadsNowhere(dictionary, source, target)) {
            isChanged = true;
            continue;
        }
        if (annotation) {
            appendTo(*kept, annotation->clone(true));
        }
    }
    return isChanged ? kept : nullptr;
}

// An inherited value for the copy of a page. A large value becomes an object that the copies share, because
// thousands of pages may inherit it.
PDFSmartPtr<PDFObject> sharedValue(PDFObject& value, PDFDocImpl& source) {
    const auto [known, isNew] = source.merge.inheritedValues.try_emplace(&value);
    if (isNew && textLength(value) > longestRepeated) {
        known->second = source.addObject(&value);
        source.merge.lentObjects.insert(known->second->getReference());
    }
    return known->second ? known->second->clone(true) : value.clone(true);
}

}  // namespace

PDFSmartPtr<PDFDictionary> completeCopy(PDFPage& page, bool sharesInherited) {
    PDFDictionary* const original = page.getPageDic();
    if (!original) {
        return nullptr;
    }
    const PDFSmartPtr<PDFDictionary> copy(original->clone(true).get());
    for (const char* key : {"/Resources", "/MediaBox", "/CropBox", "/Rotate"}) {
        if (PDFObject* const value = inheritedEntry(original, key, page.getOwner())) {
            const bool isShared = sharesInherited && value != original->getValueOf(key);
            copy->put(key,
                      isShared ? sharedValue(*value, *page.getOwner()->getDocImpl()) : value->clone(true));
        }
    }
    if (!copy->getValueOf("/Resources")) {
        copy->put("/Resources", new PDFDictionary);  // so that none are inherited from the new parent
    }
    const auto view = makeObject<PDFPage>(page.getOwner(), copy.get(), 0, 0);
    view->repairPage();
    view->keepInherited();
    return copy;
}

PDFSmartPtr<PDFDictionary> copyPage(PDFPage& page, PDFDocImpl& target, PDFObject* parent,
                                    SignatureWidgets& signatures, ObjectCopier& copier) {
    const PDFSmartPtr<PDFDictionary> copy = completeCopy(page, true);
    if (!copy) {
        return nullptr;
    }
    copy->put("/Parent", parent->clone(true));

    PDFDocument& owner = *page.getOwner();
    PDFObject* const value = page.getPageDic()->getValueOf("/Annots");
    const auto* const shared = objectAs<PDFIndirect>(value);  // thousands of pages may share this list
    const auto* const annotations = followed<PDFObjectArray>(value, &owner);
    if (!annotations || (shared && !signatures.enterList(shared->getReference()))) {
        return copy;
    }
    if (const auto kept = keptAnnotations(*annotations, owner, target, signatures, copier)) {
        if (shared) {
            copier.replace(keyOf(value, *owner.getDocImpl()), kept.get());
        } else {
            copy->put("/Annots", kept);
        }
    }
    return copy;
}

}  // namespace PDF_Base
