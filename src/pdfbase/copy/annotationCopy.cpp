// What belongs to the annotations of a page is copied with them: popups, replies, and the form fields that
// show themselves there. References among all these lead to the copies.

#include <map>
#include <set>

#include "pdfbase/copy/merging.h"
#include "pdfbase/copy/pageCopy.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/fields/signatureSearch.h"
#include "pdfbase/object/entries.h"

namespace PDF_Base {

namespace {

class AnnotationCopies {
public:
    AnnotationCopies(PDFDocImpl& source, PDFDocImpl& target) : document_(source) {
        for (const PDFIndirect* const field : sourceFields(target, source)) {
            listedFields_.insert(field->getReference());
        }
    }

    // One that the page holds directly is copied with the page.
    void add(PDFObject* annotation) {
        auto* const dictionary = followed<PDFDictionary>(annotation, document_.owner);
        const auto* const reference = objectAs<PDFIndirect>(annotation);
        const auto subtype = nameOf(dictionary, "/Subtype", document_.owner);
        if (subtype == "/Widget") {
            addFields(reference);
        } else if (reference && dictionary) {
            copy(reference->getReference(), *dictionary);
        }
        if (PDFObject* const popup = dictionary ? dictionary->getValueOf("/Popup") : nullptr) {
            const auto* const named = objectAs<PDFIndirect>(popup);
            auto* const window = followed<PDFDictionary>(popup, document_.owner);
            if (named && nameOf(window, "/Subtype", document_.owner) == "/Popup") {
                copy(named->getReference(), *window);
            }
        }
    }

    OwnAnnotations finish(PDFObjectArray& annotations, PDFIndirect& page) {
        OwnAnnotations result;
        redirect(annotations);
        for (const auto& element : annotations.elements) {
            if (auto* const direct = objectAs<PDFDictionary>(element.get())) {
                place(*direct, page);
            }
        }
        for (const auto& [original, copy] : objects_) {
            auto& dictionary = *objectAs<PDFDictionary>(document_.parseIndirectObj(copy->getReference()));
            keepOwnKids(dictionary);
            redirect(dictionary);
            place(dictionary, page);
            result.objects.push_back(copy);
            if (listedFields_.contains(original)) {
                result.fields.push_back(copy);
            }
        }
        return result;
    }

private:
    // The widget and the fields above it. Those that no form lists stay what they are: nobody could tell
    // whose they are.
    void addFields(const PDFIndirect* widget) {
        constexpr std::size_t deepestForm = 100;
        std::vector<const PDFIndirect*> chain;
        while (widget && chain.size() < deepestForm) {
            chain.push_back(widget);
            if (listedFields_.contains(widget->getReference())) {
                for (const PDFIndirect* const field : chain) {
                    if (auto* const original =
                            objectAs<PDFDictionary>(document_.parseIndirectObj(field->getReference()))) {
                        copy(field->getReference(), *original);
                    }
                }
                return;
            }
            auto* const field = objectAs<PDFDictionary>(document_.parseIndirectObj(widget->getReference()));
            widget = field ? objectAs<PDFIndirect>(field->getValueOf("/Parent")) : nullptr;
        }
    }

    // Thousands of objects may be nothing but references to a large one.
    void copy(const IndirectObj& reference, PDFDictionary& original) {
        PDFSmartPtr<PDFIndirect>& copy = copiesOf_[&original];
        if (!copy) {
            copy = document_.addObject(original.clone(true).get());
            objects_.emplace_back(reference, copy);
        }
        copies_.emplace(reference, copy);
    }

    void place(PDFDictionary& annotation, PDFIndirect& page) {
        if (annotation.getValueOf("/P")) {
            annotation.put("/P", page.clone(true));
        }
        annotation.remove("/StructParent");  // the structure names the first one
        if (hasSignatureDictionary(*document_.owner, annotation)) {
            annotation.remove("/V");
        }
    }

    // A field may show itself on several pages: its copy keeps only the kids that were copied with it.
    void keepOwnKids(PDFDictionary& field) {
        const auto* const kids = entry<PDFObjectArray>(&field, "/Kids", document_.owner);
        if (!kids) {
            return;
        }
        const auto own = makeObject<PDFObjectArray>();
        for (const auto& kid : kids->elements) {
            const auto* const reference = objectAs<PDFIndirect>(kid.get());
            if (reference && copies_.contains(reference->getReference())) {
                appendTo(*own, kid->clone(true));
            }
        }
        field.put("/Kids", own.get());
    }

    PDFSmartPtr<PDFObject> copyNamedBy(PDFObject* value) const {
        const auto* const reference = objectAs<PDFIndirect>(value);
        const auto copy = reference ? copies_.find(reference->getReference()) : copies_.end();
        return copy == copies_.end() ? PDFSmartPtr<PDFObject>() : copy->second->clone(true);
    }

    void redirect(PDFObject& holder) const {
        std::vector<PDFObject*> open = {&holder};
        while (!open.empty()) {
            PDFObject* const value = open.back();
            open.pop_back();
            if (auto* const array = objectAs<PDFObjectArray>(value)) {
                for (auto& element : array->elements) {
                    if (const auto copy = copyNamedBy(element.get())) {
                        element = copy;
                    } else {
                        open.push_back(element.get());
                    }
                }
            } else if (auto* const dictionary = objectAs<PDFDictionary>(value)) {
                std::vector<std::pair<PDFName, PDFSmartPtr<PDFObject>>> changed;
                for (const auto& [key, entry] : dictionary->entries()) {
                    if (const auto copy = copyNamedBy(entry.get())) {
                        changed.emplace_back(key, copy);
                    } else {
                        open.push_back(entry.get());
                    }
                }
                for (const auto& [key, copy] : changed) {
                    dictionary->put(key, copy);
                }
            }
        }
    }

    PDFDocImpl& document_;
    std::set<IndirectObj> listedFields_;
    std::map<IndirectObj, PDFSmartPtr<PDFIndirect>> copies_;  // by what names the originals
    std::map<const PDFDictionary*, PDFSmartPtr<PDFIndirect>> copiesOf_;
    std::vector<std::pair<IndirectObj, PDFSmartPtr<PDFIndirect>>> objects_;  // each copy once
};

}  // namespace

OwnAnnotations giveOwnAnnotations(PDFDictionary& copy, PDFIndirect& reference, PDFDocImpl& source,
                                  PDFDocImpl& target) {
    const auto* const annotations = entry<PDFObjectArray>(&copy, "/Annots", source.owner);
    if (!annotations) {
        return {};
    }
    AnnotationCopies copies(source, target);
    const auto own = makeObject<PDFObjectArray>();
    for (const auto& annotation : annotations->elements) {
        if (annotation) {
            copies.add(annotation.get());
            appendTo(*own, annotation->clone(true));
        }
    }
    copy.put("/Annots", own.get());
    return copies.finish(*own, reference);
}

}  // namespace PDF_Base
