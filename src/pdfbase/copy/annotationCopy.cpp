// Copies the annotations of a page with all that belongs to them: popups, replies, and the form fields that
// the page shows. References between the copies lead to copies, too.

#include <algorithm>
#include <map>
#include <set>
#include <vector>

#include "pdfbase/copy/copiedFields.h"
#include "pdfbase/copy/copyBudget.h"
#include "pdfbase/copy/pageCopy.h"
#include "pdfbase/copy/signaturePicture.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/fields/furtherWidgets.h"
#include "pdfbase/fields/inheritedEntry.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/failure.h"

namespace PDF_Base {

namespace {

class AnnotationCopies {
public:
    AnnotationCopies(PDFDocImpl& document, CopiedFields& fields, int time)
        : document_(document), fields_(fields), time_(time) {}
    // The fields aren't copied: `widgets` gets the copies of their widgets.
    AnnotationCopies(PDFDocImpl& document, CopiedFields& fields, FurtherWidgets& widgets)
        : document_(document), fields_(fields), time_(0), widgets_(&widgets) {}

    // Copies an annotation. A signature becomes a picture. An annotation that the page holds directly needs
    // no copy here, because it is copied with the page. Returns false for a signature that has no picture:
    // the copy of the page leaves this signature out.
    bool add(PDFSmartPtr<PDFObject>& annotation) {
        auto* const dictionary = followed<PDFDictionary>(annotation.get(), document_.owner);
        const auto* const reference = objectAs<PDFIndirect>(annotation.get());
        if (const auto known = copiesOf_.find(dictionary); reference && known != copiesOf_.end()) {
            copies_.emplace(originalKey(*reference, document_), known->second);
            return true;
        }
        if (fields_.signatures.contains(annotation.get(), *document_.owner)) {
            const auto picture = pictureOfSignature(*dictionary, *document_.owner);
            if (picture && reference) {
                copiesOf_[dictionary] = addObject(originalKey(*reference, document_), *picture);
            } else {
                annotation = picture;
            }
            return picture != nullptr;
        }
        const bool isWidget = nameOf(dictionary, "/Subtype", document_.owner) == "/Widget";
        if (isWidget && !widgets_) {
            addFields(annotation.get());
        } else if (reference && dictionary) {
            copy(*reference, *dictionary);
            if (isWidget) {
                widgets_->add(reference->getReference(), copiesOf_.at(dictionary));
            }
        }
        if (PDFObject* const popup = dictionary ? dictionary->getValueOf("/Popup") : nullptr) {
            const auto* const named = objectAs<PDFIndirect>(popup);
            auto* const window = followed<PDFDictionary>(popup, document_.owner);
            if (named && nameOf(window, "/Subtype", document_.owner) == "/Popup") {
                copy(*named, *window);
            }
        }
        return true;
    }

    // Says that the page keeps an annotation as it is. It may name others that are copied: a reply names the
    // note that it answers.
    void keep(PDFObject* annotation) {
        if (PDFObject* const object = followed(annotation, document_.owner)) {
            kept_.insert(object);
        }
    }

    OwnAnnotations finish(PDFObjectArray& annotations, PDFIndirect& page) {
        for (const auto& [field, kids] : newKids_) {
            addKids(*field, kids);
        }
        redirect(annotations);
        for (const auto& element : annotations.elements) {
            auto* const direct = objectAs<PDFDictionary>(element.get());
            if (direct && !kept_.contains(direct)) {
                place(*direct, page);
            }
        }
        for (PDFObject* const annotation : kept_) {
            redirect(*annotation);
        }
        for (const auto& copy : result_.objects) {
            auto& dictionary = *objectAs<PDFDictionary>(document_.parseIndirectObj(copy->getReference()));
            redirect(dictionary);
            place(dictionary, page);
        }
        return std::move(result_);
    }

private:
    // Copies the widget and the fields above it, up to the field that the form lists, or to the last one.
    // Some programs copy pages without their form.
    void addFields(PDFObject* widget) {
        constexpr std::size_t deepestForm = 100;
        std::vector<PDFSmartPtr<PDFIndirect>> chain;
        for (PDFSmartPtr<PDFIndirect> part(widget); part && chain.size() < deepestForm;) {
            chain.push_back(part);
            const CopyKey key = originalKey(*part, document_);
            const bool isListed = key.document == &document_ && fields_.isListed(key.reference);
            auto* const dictionary = followed<PDFDictionary>(part.get(), document_.owner);
            part = dictionary ? dictionary->getValueOf("/Parent") : nullptr;
            if (isListed || !part) {
                for (std::size_t i = 0; i < chain.size(); ++i) {
                    addField(*chain[i], i == 0 ? nullptr : chain[i - 1].get());
                }
                if (const auto copy = copies_.find(key); isListed && copy != copies_.end()) {
                    result_.fields.emplace(copy->second->getReference(), copy->second);
                }
                return;
            }
        }
    }

    // Copies a field, unless there is a copy already. The /Kids of the copy are empty at first. `kid` is a
    // kid of the original that is copied, too: finish() adds its copy to these /Kids.
    void addField(PDFIndirect& reference, const PDFIndirect* kid) {
        auto* const shown = followed<PDFDictionary>(&reference, document_.owner);
        if (!shown) {
            return;
        }
        const CopyKey key = originalKey(reference, document_);
        CopiedFields::Copy& copy = fields_.copyOf(key, time_);
        if (!copy.reference) {
            const PDFSmartPtr<PDFDictionary> field(shown->clone(true).get());
            if (entry<PDFObjectArray>(shown, "/Kids", document_.owner)) {
                field->put("/Kids", new PDFObjectArray);
            }
            copy.original = key.document == &document_ ? document_.parseIndirectObj(key.reference) : shown;
            copy.shown = shown;
            copy.reference = addObject(key, *field);
        }
        copies_.emplace(key, copy.reference);
        if (kid) {
            newKids_[&copy].insert(originalKey(*kid, document_));
        }
    }

    // Adds the copies of `kids` to the copy of their field. A page may show a hundred thousand kids of one
    // field, in any order, so one search finds all of them.
    void addKids(CopiedFields::Copy& copy, std::set<CopyKey> kids) {
        const auto* const originals = entry<PDFObjectArray>(copy.original.get(), "/Kids", document_.owner);
        const std::size_t count = originals ? originals->elements.size() : 0;
        const std::size_t start = copy.next;
        auto* const field =
            objectAs<PDFDictionary>(document_.parseIndirectObj(copy.reference->getReference()));
        if (!copy.buttons) {
            copy.buttons.emplace(*copy.original, *copy.shown, document_.owner);
        }
        for (std::size_t i = 0; i < count && !kids.empty(); ++i) {
            const std::size_t place = (start + i) % count;
            const auto* const element = objectAs<PDFIndirect>(originals->elements[place].get());
            const CopyKey key = element ? originalKey(*element, document_) : CopyKey();
            if (kids.erase(key) == 0) {
                continue;
            }
            copy.next = place + 1;
            if (copy.taken.insert(place).second) {
                const PDFSmartPtr<PDFIndirect>& kid = copies_.at(key);
                appendTo(*entry<PDFObjectArray>(field, "/Kids", document_.owner), kid->clone(true).get());
                copy.buttons->keep(place, [&]() {
                    return objectAs<PDFDictionary>(document_.parseIndirectObj(kid->getReference()));
                });
            }
        }
        copy.buttons->finish(*field);
    }

    // Copies an annotation only once. A file may have thousands of objects that are nothing but references to
    // the same large annotation, and all of them get the same copy.
    void copy(const PDFIndirect& reference, PDFDictionary& original) {
        const CopyKey key = originalKey(reference, document_);
        PDFSmartPtr<PDFIndirect>& copy = copiesOf_[&original];
        if (copy) {
            copies_.emplace(key, copy);
        } else {
            copy = addObject(key, *objectAs<PDFDictionary>(original.clone(true).get()));
        }
    }

    PDFSmartPtr<PDFIndirect> addObject(const CopyKey& original, PDFDictionary& copy) {
        const auto reference = document_.addObject(&copy);
        result_.objects.push_back(reference);
        copies_.emplace(original, reference);
        return reference;
    }

    static void place(PDFDictionary& annotation, PDFIndirect& page) {
        if (annotation.getValueOf("/P")) {
            annotation.put("/P", page.clone(true));
        }
        annotation.remove("/StructParent");  // the structure tree names the original
    }

    // Returns what takes the place of a reference; null when it stays. The copies may not refer to the
    // versions that another document has of its annotations.
    PDFSmartPtr<PDFObject> newReference(PDFObject* value) const {
        const auto* const reference = objectAs<PDFIndirect>(value);
        const CopyKey key = reference ? originalKey(*reference, document_) : CopyKey();
        const auto copy = copies_.find(key);
        const bool isVersion =
            reference && reference->getDoc() && reference->getDoc()->getDocImpl() != key.document;
        return copy != copies_.end() ? copy->second->clone(true)
               : isVersion           ? referenceTo(key).clone(true)
                                     : PDFSmartPtr<PDFObject>();
    }

    void redirect(PDFObject& holder) const {
        std::vector<PDFObject*> open = {&holder};
        while (!open.empty()) {
            PDFObject* const value = open.back();
            open.pop_back();
            if (auto* const array = objectAs<PDFObjectArray>(value)) {
                for (auto& element : array->elements) {
                    if (const auto copy = newReference(element.get())) {
                        element = copy;
                    } else {
                        open.push_back(element.get());
                    }
                }
            } else if (auto* const dictionary = objectAs<PDFDictionary>(value)) {
                std::vector<std::pair<PDFName, PDFSmartPtr<PDFObject>>> changed;
                for (const auto& [key, entry] : dictionary->entries()) {
                    if (const auto copy = newReference(entry.get())) {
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
    CopiedFields& fields_;
    const int time_;
    FurtherWidgets* const widgets_ = nullptr;
    std::map<CopyKey, PDFSmartPtr<PDFIndirect>> copies_;  // by the originals
    std::map<const PDFDictionary*, PDFSmartPtr<PDFIndirect>> copiesOf_;
    std::set<PDFObject*> kept_;
    // For each copied field, the originals of the kids that its copy gets.
    std::map<CopiedFields::Copy*, std::set<CopyKey>> newKids_;
    OwnAnnotations result_;
};

}  // namespace

OwnAnnotations giveOwnAnnotations(PDFDictionary& copy, PDFIndirect& reference, PDFDocImpl& source,
                                  CopiedFields& fields, const IndirectObj& original) {
    const auto* const annotations = entry<PDFObjectArray>(&copy, "/Annots", source.owner);
    const int time = fields.nextTime(original, statesOfFields(annotations, source));
    if (!annotations) {
        return {};
    }
    fields.readForm(source);
    AnnotationCopies copies(source, fields, time);
    const auto own = makeObject<PDFObjectArray>();
    for (PDFSmartPtr<PDFObject> annotation : annotations->elements) {
        if (annotation && copies.add(annotation)) {
            appendTo(*own, annotation->clone(true));
        }
    }
    copy.put("/Annots", own.get());
    return copies.finish(*own, reference);
}

namespace {

// Knows which page was the first to name an annotation, or a list of annotations.
class FirstPages {
public:
    // Returns the first page. An object that no page has named before gets the given page.
    const PDFDictionary* find(PDFObject* object, const PDFDictionary* page) {
        const auto* const reference = objectAs<PDFIndirect>(object);
        return reference ? pages_.try_emplace(reference->getReference(), page).first->second : page;
    }

private:
    std::map<IndirectObj, const PDFDictionary*> pages_;
};

// An element of /Annots, and whether an earlier page has the same annotation.
struct Element {
    PDFSmartPtr<PDFObject> annotation;
    bool isShared;
};

// Annotations that can't be read are left to whoever needs them.
std::vector<Element> annotationsOn(PDFPage& page, FirstPages& firstPages) try {
    PDFObject* const value = page.getObject("/Annots", false);
    const auto* const list = followed<PDFObjectArray>(value, page.getOwner());
    const PDFDictionary* const own = page.getPageDic();
    const bool isSharedList = firstPages.find(value, own) != own;
    std::vector<Element> elements;
    for (std::size_t i = 0; list && i < list->elements.size(); ++i) {
        if (const PDFSmartPtr<PDFObject>& annotation = list->elements[i]) {
            elements.push_back({annotation, isSharedList || firstPages.find(annotation.get(), own) != own});
        }
    }
    return elements;
} catch (const Failure&) {
    return {};
}

// Whether the annotation is a place for a signature, and nobody has signed there.
bool awaitsSignature(PDFObject* annotation, PDFDocument& document, const SignatureWidgets& signatures) {
    auto* const field = followed<PDFDictionary>(annotation, &document);
    const auto* const type = inheritedEntry<PDFName>(field, "/FT", &document);
    return type && *type == "/Sig" && !signatures.contains(annotation, document);
}

}  // namespace

void unshareAnnotations(PDFDocImpl& document) {
    FirstPages firstPages;
    CopiedFields fields;
    FurtherWidgets widgets(document);
    CopyBudget budget;
    for (const auto& page : document.pages.pageList) {
        if (page->getOwner() != document.owner) {
            continue;
        }
        const std::vector<Element> elements = annotationsOn(*page, firstPages);
        PDFIndirect* const reference =
            std::ranges::any_of(elements, &Element::isShared) ? page->needReference() : nullptr;
        if (!reference) {
            continue;
        }
        const bool canBeCopied = std::ranges::all_of(elements, [&](const Element& element) {
            PDFObject* const object = followed(element.annotation.get(), document.owner);
            return !element.isShared || !object || budget.take(*object);
        });
        if (!canBeCopied) {
            break;
        }
        AnnotationCopies copies(document, fields, widgets);
        const auto own = makeObject<PDFObjectArray>();
        for (auto [annotation, isShared] : elements) {
            if (!isShared) {
                copies.keep(annotation.get());
                appendTo(*own, annotation);
            } else if (awaitsSignature(annotation.get(), *document.owner, fields.signatures)) {
                document.pages.sharedSignatures.emplace(
                    followed<PDFDictionary>(annotation.get(), document.owner),
                    firstPages.find(annotation.get(), page->getPageDic()));
                appendTo(*own, annotation->clone(true));
            } else if (copies.add(annotation)) {
                appendTo(*own, annotation->clone(true));
            }
        }
        page->addAnnots(own.get());
        copies.finish(*own, *reference);
    }
    widgets.finish();
}

}  // namespace PDF_Base
