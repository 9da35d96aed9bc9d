// The list is made from /Annots when somebody first asks for it. From then on inserting and erasing change
// both; whatever the list doesn't hold, form fields above all, stays in /Annots.

#include <algorithm>
#include <iterator>
#include <memory>
#include <set>

#include "pdfbase/annotations/annotation.h"
#include "pdfbase/document/document.h"
#include "pdfbase/page/page.h"

namespace PDF_Base {

namespace {

bool isListed(const PDFDictionary& annotation) {
    constexpr const char* subtypes[] = {"/Text", "/Stamp", "/Link", "/FileAttachment"};
    const auto* const subtype = objectAs<PDFName>(annotation.getValueOf("/Subtype"));
    return subtype && std::any_of(std::begin(subtypes), std::end(subtypes),
                                  [subtype](const char* known) { return *subtype == known; });
}

void removeFrom(PDFObjectArray& array, const PDFObject* value) {
    for (std::size_t i = array.elements.size(); value && i-- > 0;) {
        if (isSameObject(array.elements[i].get(), value)) {
            eraseFrom(array, i);
        }
    }
}

}  // namespace

FilterIterator::~FilterIterator() = default;

void FilterIterator::satisfy_predicate() {}

void FilterIterator::increment() {
    ++currentPos;
    satisfy_predicate();
}

PDFPage::~PDFPage() {
    for (const PDFAnnotation* annotation : annotations_) {
        delete annotation;
    }
}

PDFObject* PDFPage::getAnnots() {
    return getObject("/Annots", true);
}

std::pair<PDFObject*, bool> PDFPage::getMacroAnnots() {
    PDFDictionary* const page = getPageDic();
    return page ? page->getMacroParsedValueOf(owner_, "/Annots") : std::pair<PDFObject*, bool>();
}

void PDFPage::addAnnots(PDFObject* annotations) {
    putObject("/Annots", annotations);
}

void PDFPage::removeAnnots() {
    if (PDFDictionary* const page = getPageDic()) {
        page->remove("/Annots");
    }
}

bool PDFPage::initAnnotation() {
    if (annotationState_ != NOT_BUILT) {
        return annotationState_ == BUILT;
    }
    annotationState_ = WITHOUT_ARRAY;
    const PDFSmartPtr<PDFObjectArray> array(getAnnots());
    if (!array) {
        return false;
    }
    std::set<const PDFDictionary*> known;  // some files name an annotation twice
    for (const auto& element : array->elements) {
        auto* const reference = objectAs<PDFIndirect>(element.get());
        const PDFSmartPtr<PDFDictionary> dictionary(reference ? reference->parse(owner_) : element.get());
        if (dictionary && isListed(*dictionary) && known.insert(dictionary.get()).second) {
            annotations_.push_back(new PDFAnnotation(dictionary, owner_));
            annotations_.back()->setIndirect(reference);
            annotations_.back()->setAnnotArrary(array);
        }
    }
    annotationState_ = BUILT;
    return true;
}

FilterIterator PDFPage::beginAnnotations() {
    return {annotations_.begin(), annotations_.end()};
}

FilterIterator PDFPage::endAnnotation() {
    return {annotations_.end(), annotations_.end()};
}

std::pair<FilterIterator, bool> PDFPage::insertAnnotation(PDFAnnotation& annotation) {
    initAnnotation();
    annotationState_ = BUILT;
    const PDFSmartPtr<PDFIndirect> reference = owner_->addObject(annotation.getAnnotDictionary().get());
    annotation.setIndirect(reference.get());
    PDFSmartPtr<PDFObjectArray> array(getAnnots());
    if (array) {
        appendTo(*array, reference.get());
    } else {
        array = makeObject<PDFObjectArray>();
        appendTo(*array, reference.get());
        addAnnots(owner_->addObject(array.get()).get());
    }
    annotation.setAnnotArrary(array);
    annotations_.push_back(&annotation);
    return {FilterIterator(std::prev(annotations_.end()), annotations_.end()), true};
}

// Compares positions only, so any iterator may be asked for.
FilterIterator::Position PDFPage::findListed(const FilterIterator& position) {
    auto it = annotations_.begin();
    while (it != annotations_.end() && it != position.current()) {
        ++it;
    }
    return it;
}

bool PDFPage::eraseAnnotation(FilterIterator position) {
    const PDFSmartPtr<PDFObjectArray> array(getAnnots());
    const auto found = array ? findListed(position) : annotations_.end();
    if (found == annotations_.end()) {
        return false;
    }
    eraseListed(*array, found);
    return true;
}

bool PDFPage::eraseAnnotation() {
    const PDFSmartPtr<PDFObjectArray> array(getAnnots());
    if (!array) {
        return false;
    }
    while (!annotations_.empty()) {
        eraseListed(*array, annotations_.begin());
    }
    return true;
}

void PDFPage::eraseListed(PDFObjectArray& array, FilterIterator::Position position) {
    const std::unique_ptr<PDFAnnotation> annotation(*position);
    annotations_.erase(position);
    const PDFSmartPtr<PDFDictionary> dictionary = annotation->getAnnotDictionary();
    const PDFSmartPtr<PDFObject> reference(annotation->getIndirect());
    PDFIndirect* popup = nullptr;
    annotation->getPopup(popup);

    annotation->clear();
    removeFrom(array, reference ? reference.get() : dictionary.get());
    if (popup) {
        // A damaged file may name anything here, even its catalog.
        auto* const popupDictionary = objectAs<PDFDictionary>(popup->parse(owner_));
        if (popupDictionary &&
            (!popupDictionary->getValueOf("/Type") || popupDictionary->isType(PDFName("/Annot")))) {
            popupDictionary->clear();
        }
        removeFrom(array, popup);
    }
    if (array.elements.empty()) {
        removeAnnots();
    }
}

FilterIterator PDFPage::findNextAnnotation(FilterIterator position) {
    auto found = findListed(position);
    if (found != annotations_.end()) {
        ++found;
    }
    return {found, annotations_.end()};
}

}  // namespace PDF_Base
